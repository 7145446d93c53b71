import {
  border,
  color,
  elevation,
  fontFamily,
  fontSize,
  fontWeight,
  lineHeight,
  opacity,
  radius,
  space,
} from '../../design/tokens';

const tokenFamilies = [color, space, radius, border, elevation, opacity, fontFamily, fontSize, fontWeight, lineHeight];
const familyByToken = new Map<unknown, (typeof tokenFamilies)[number]>();
for (const family of tokenFamilies) for (const token of family.names) familyByToken.set(token, family);

/** Tokens of one family can take each other's place. undefined: the value is no token. */
export function findDesignTokenFamily(value: unknown): object | undefined {
  return familyByToken.get(value);
}
