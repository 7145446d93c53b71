/** A selected option of a list. */
export interface PickedOption {
  readonly index: number;
  /** The value of the option when the shopper selected it. */
  readonly value?: string;
}

/**
 * Returns the current position of a selected option, or -1 if it is gone. The backend may have changed the list since
 * the shopper selected the option.
 */
export function findOptionIndex({ index, value }: PickedOption, values: readonly string[]): number {
  return value === undefined || values[index] === value ? index : values.indexOf(value);
}
