/**
 * Returns the test id of an inner part, for example "pay_text" for the part "text" of "pay". Undefined when the
 * component has no name.
 */
export function partName(name: string | undefined, suffix: string): string | undefined {
  if (name === undefined) return undefined;
  return name === '' ? suffix : `${name}_${suffix}`;
}
