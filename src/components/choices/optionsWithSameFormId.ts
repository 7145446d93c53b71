import type { NodeScope } from '../../engine/nodes/nodeScope';
import type { JsonMap } from '../../records/codecs';
import { Input, type SentValues } from '../input';

let groupCount = 0;

/**
 * The radio buttons outside of an `optionSelectGroup` that have the same `formId` or key. Only one of them can be
 * selected. Each button adds itself when it is drawn.
 */
export class OptionsWithSameFormId {
  /** The `name` attribute of the radio buttons. */
  readonly name = `options-with-same-form-id-${groupCount++}`;
  /** The value of the selected option. */
  readonly choice: Input<string>;
  /** The values of all options on the page, including those in closed trays. */
  private readonly valuesOnPage = new Set<string>();
  /** The values of the options that are on the screen now. */
  private readonly valuesOnScreen: string[] = [];
  /** The value of the option that the document selects. Empty if there is none. */
  private valueSelectedInDocument = '';

  constructor(
    private readonly formId: string,
    page: NodeScope,
  ) {
    this.choice = new Input(page, {
      document: undefined,
      readGivenValue: () => this.valueSelectedInDocument,
      toSentValues: (value) => this.toSentValues(value),
      removeValuesGoneFromPage: (isOnPage) => this.removeOptionsGoneFromPage(isOnPage),
    });
  }

  /** Called whenever an option is drawn, because a new document can select another option. */
  setOption(value: string, document: JsonMap | undefined, isSelectedInDocument: boolean): void {
    this.valuesOnPage.add(value);
    if (isSelectedInDocument) this.valueSelectedInDocument = value;
    else if (this.valueSelectedInDocument === value) this.valueSelectedInDocument = '';
    // Each option has its own document, but `choice` can hold only one. It gets the document of the option that was
    // drawn last.
    const hasValueInDocument = () => document?.selectedValue !== undefined;
    this.choice.options = { ...this.choice.options, document, hasValueInDocument };
  }

  /** Called when an option appears on the screen. Returns a function to call when the option disappears. */
  mountOption(value: string): () => void {
    const unmountChoice = this.choice.mount();
    this.valuesOnScreen.push(value);
    return () => {
      unmountChoice();
      this.valuesOnScreen.splice(this.valuesOnScreen.indexOf(value), 1);
    };
  }

  private toSentValues(selectedValue: string): SentValues {
    // If the selected option was removed from the page, null removes the parameter from the request.
    if (!this.valuesOnPage.has(selectedValue)) return { [this.formId]: null };
    // Like all controls, the group also sends its value as "value".
    return { [this.formId]: selectedValue, value: selectedValue };
  }

  private removeOptionsGoneFromPage(isOnPage: (value: string) => boolean): void {
    for (const value of this.valuesOnPage) {
      if (!this.valuesOnScreen.includes(value) && !isOnPage(value)) this.valuesOnPage.delete(value);
    }
  }
}
