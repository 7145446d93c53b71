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

const families = [color, space, radius, border, elevation, opacity, fontFamily, fontSize, fontWeight, lineHeight];
const familyByToken = new Map<unknown, (typeof families)[number]>();
for (const family of families) for (const token of family.names) familyByToken.set(token, family);

/** Tokens of one family can take each other's place. undefined: the value is no token. */
export function tokenFamily(value: unknown): object | undefined {
  return familyByToken.get(value);
}
