/** The name of an inner part: "pay_text" for the part "text" of what is called "pay"; none without a name. */
export function partName(name: string | undefined, suffix: string): string | undefined {
  return name === '' ? suffix : name && `${name}_${suffix}`;
}
