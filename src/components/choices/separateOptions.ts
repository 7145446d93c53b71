import type { NodeScope } from '../../engine/nodes/nodeScope';
import type { JsonMap } from '../../records/codecs';
import { Input } from '../input';

let groupCount = 0;

/**
 * The radio buttons outside of an `optionSelectGroup` that have the same `formId` or key. Only one of them can be
 * selected. Each button adds itself when it is drawn.
 */
export class SeparateOptions {
  /** The `name` attribute of the radio buttons. */
  readonly name = `separate-options-${groupCount++}`;
  /** The value of the selected option. */
  readonly choice: Input<string>;
  /** Maps the value of each option to whether the document selects the option. Includes options in closed trays. */
  private readonly selections = new Map<string, boolean>();
  /** The values of the options on the screen. */
  private readonly mountedValues: string[] = [];

  constructor(formId: string, page: NodeScope) {
    this.choice = new Input(page, {
      document: undefined,
      readGivenValue: () => [...this.selections].findLast(([, isSelected]) => isSelected)?.[0] ?? '',
      toSentValues: (value) => (this.selections.has(value) ? { [formId]: value, value } : { [formId]: null }),
      removeValuesGoneFromPage: (isOnPage) => {
        for (const value of this.selections.keys())
          if (!this.mountedValues.includes(value) && !isOnPage(value)) this.selections.delete(value);
      },
    });
  }

  /** Adds or updates an option. Called whenever the option is drawn, before it reads `choice`. */
  setLatestOption(value: string, document: JsonMap | undefined, isSelectedInDocument: boolean): void {
    // If the document selects several options, the one that was drawn last wins. It must be at the end of the map, so
    // its old entry is deleted.
    this.selections.delete(value);
    this.selections.set(value, isSelectedInDocument);
    // Each option has its own document, but `choice` can have only one: that of the option that was drawn last.
    const hasValueInDocument = () => document?.selectedValue !== undefined;
    this.choice.options = { ...this.choice.options, document, hasValueInDocument };
  }

  /** Called when an option appears on the screen. Returns a function to call when the option disappears. */
  mountOption(value: string): () => void {
    const unmountChoice = this.choice.mount();
    this.mountedValues.push(value);
    return () => {
      this.mountedValues.splice(this.mountedValues.indexOf(value), 1);
      unmountChoice();
    };
  }
}
