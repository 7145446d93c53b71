/** One of a list, by its place in it. */
export interface PickedOption {
  readonly index: number;
  /** What stood there when the shopper chose it. */
  readonly value?: string;
}

/** Where it is now. The backend may have changed the list, and the shopper has chosen a thing and not a place. */
export function findCurrentIndex({ index, value }: PickedOption, values: readonly string[]): number {
  return value === undefined || values[index] === value ? index : values.indexOf(value);
}
