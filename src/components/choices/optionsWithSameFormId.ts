import type { NodeScope } from '../../engine/nodes/nodeScope';
import type { JsonMap } from '../../records/codecs';
import { Input } from '../input';

let groupCount = 0;

/**
 * The radio buttons outside of an `optionSelectGroup` that have the same `formId` or key. Only one of them can be
 * selected. Each button adds itself when it is drawn.
 */
export class OptionsWithSameFormId {
  /** The `name` attribute of the radio buttons. */
  readonly name = `separate-options-${groupCount++}`;
  /** The value of the selected option. */
  readonly choice: Input<string>;
  /** The values of all options on the page, including those in closed trays. */
  private readonly values = new Set<string>();
  /** The values of the options on the screen. */
  private readonly mountedValues: string[] = [];
  /** The value of the option that the document selects. Empty if there is none. */
  private valueSelectedInDocument = '';

  constructor(formId: string, page: NodeScope) {
    this.choice = new Input(page, {
      document: undefined,
      readGivenValue: () => this.valueSelectedInDocument,
      // Like all controls, the group also sends its value as "value". If the selected option is gone, null removes the
      // parameter from the request.
      toSentValues: (value) => (this.values.has(value) ? { [formId]: value, value } : { [formId]: null }),
      removeValuesGoneFromPage: (isOnPage) => {
        for (const value of this.values)
          if (!this.mountedValues.includes(value) && !isOnPage(value)) this.values.delete(value);
      },
    });
  }

  /** Called whenever an option is drawn, before the option reads `choice`. */
  addOptionAndAdoptDocument(value: string, document: JsonMap | undefined, isSelectedInDocument: boolean): void {
    this.values.add(value);
    if (isSelectedInDocument) this.valueSelectedInDocument = value;
    else if (this.valueSelectedInDocument === value) this.valueSelectedInDocument = '';
    // Each option has its own document, but `choice` can have only one: that of the option that was drawn last.
    const hasValueInDocument = () => document?.selectedValue !== undefined;
    this.choice.options = { ...this.choice.options, document, hasValueInDocument };
  }

  /** Called when an option appears on the screen. Returns a function to call when the option disappears. */
  mountOption(value: string): () => void {
    const unmountChoice = this.choice.connectToPage();
    this.mountedValues.push(value);
    return () => {
      this.mountedValues.splice(this.mountedValues.indexOf(value), 1);
      unmountChoice();
    };
  }
}
