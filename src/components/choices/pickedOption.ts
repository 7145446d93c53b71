/** A selected option of a list. */
export interface PickedOption {
  readonly index: number;
  /** The value of the option when the shopper selected it. */
  readonly value?: string;
}

/**
 * Returns the current position of a selected option in the list, or -1 if the option is gone. The backend can change
 * the list after the shopper has selected the option.
 */
export function findOptionIndex({ index, value }: PickedOption, values: readonly string[]): number {
  return value === undefined || values[index] === value ? index : values.indexOf(value);
}
