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

/**
 * Returns the family of a design token, such as all colors, or undefined if the value isn't a token. Tokens can only
 * replace tokens of the same family.
 */
export function findDesignTokenFamily(value: unknown): object | undefined {
  return familyByToken.get(value);
}
