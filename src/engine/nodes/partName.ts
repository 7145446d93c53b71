/**
 * Returns the test id of an inner part, for example "pay_text" for the part "text" of "pay". Undefined when the
 * component has no name.
 */
export function partName(name: string | undefined, suffix: string): string | undefined {
  return name === '' ? suffix : name && `${name}_${suffix}`;
}
