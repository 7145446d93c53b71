import type { OnCall } from '../../engine/actions/event';
import { Report } from '../../engine/actions/reports';
import type { Settled, Trigger } from '../../engine/nodes/settle';
import type { Listener } from '../../engine/state/listeners';
import type { Of } from '../../records/record';
import type { QuantityAddDefinition } from './definitions';
import { within } from './limits';
import { type Around, type Change, Picker, type Reporting, type Terms } from './picker';
import { correctValues, type PickerPage, warningAt } from './quantityModel';

/** So many milliseconds after a change its action runs. */
const pause = 800;

type Definition = Settled<Of<typeof QuantityAddDefinition>>;
export type AddProperties = Omit<Definition, 'forceSuggested'> & Partial<Definition>;
export type Values = Readonly<Record<string, string>>;

/**
 * A "quantityAdd": the shopper chooses an amount, and puts it into the cart with a button. What the picker calls known is
 * what the cart has. The values that the page sends follow each change at once; the change's action runs later.
 */
export class AddModel {
  readonly picker: Picker;
  protected readonly reporting: Reporting;
  private readonly changing: Report;
  private readonly adding: Report;
  private isChanged = false;

  constructor(
    protected properties: AddProperties,
    protected readonly page: PickerPage,
    around: Around,
  ) {
    this.changing = new Report(page.reports);
    this.adding = new Report(page.reports);
    this.reporting = bothOf(this.changing, this.adding);
    this.picker = new Picker(termsOf(properties), around, this.reporting);
    this.picker.onChange = (change) => this.follow(change);
    this.picker.onTold = (amount) => correctValues(page, this.properties.identifier, amount);
  }

  get isAhead(): boolean {
    return this.reporting.standing !== 'even';
  }

  attach(around: Around): () => void {
    const end = this.picker.attach(around);
    return () => {
      end();
      this.changing.send();
    };
  }

  update(properties: AddProperties): void {
    const isNewDocument = properties.parameters !== this.properties.parameters;
    this.properties = properties;
    this.picker.update(termsOf(properties), isNewDocument);
  }

  subscribe(listener: Listener): () => void {
    return this.picker.subscribe(listener);
  }

  /** What the button is for at the moment. */
  get step(): 'add' | 'update' | 'done' | 'nothing' {
    const { amount, known } = this.picker.view();
    if (!this.isInCart) return known > 0 ? 'update' : 'add';
    return amount > 0 ? 'done' : 'nothing';
  }

  get isWarning(): boolean {
    const isUntouched = this.properties.initialValidation && !this.isChanged;
    return isUntouched || warningAt(this.picker.view().amount, this.properties) !== undefined;
  }

  /** The cart has what the picker shows. */
  protected get isInCart(): boolean {
    const { amount, known } = this.picker.view();
    return amount === known;
  }

  /** The shopper puts the amount into the cart. */
  add(): void {
    this.picker.endTyping();
    const { disabled, isLoading, onAddPressed } = this.properties;
    if (disabled || isLoading || this.isInCart) return;
    const { amount, known } = this.picker.view();
    const values = this.values(known);
    this.tell(this.adding, onAddPressed, String(amount), values, this.putIntoCart());
  }

  /** The result is for a cart that has not got it. */
  protected putIntoCart(): () => void {
    const { amount, known } = this.picker.view();
    this.picker.agree(amount);
    return () => void this.picker.disagree(known);
  }

  protected follow({ amount, before, method }: Change): void {
    this.isChanged = true;
    const { enableBlur, onBlur, onChanged } = this.properties;
    this.tellChange(enableBlur ? onBlur : onChanged, String(amount), this.values(before, method));
  }

  protected tellChange(action: Trigger | undefined, input: string, values: Values): void {
    this.tell(this.changing, action, input, values);
  }

  protected values(before: number, _method?: Change['method']): Values {
    const { identifier, hType: type } = this.properties;
    return { identifier, type, quantity: String(this.picker.view().amount), oldQuantity: String(before) };
  }

  private tell(report: Report, action: Trigger | undefined, input: string, values: Values, onRefused?: () => void) {
    this.page.inputValues.add(values);
    if (!action) return;
    // It takes its own values along: another product may have changed the page's meanwhile, or the shopper the amount.
    const run = (onCall: OnCall) => {
      action(values, input, { onCall });
      correctValues(this.page, this.properties.identifier, this.picker.view().amount);
    };
    report.tell({ run, onRefused, isOnce: onRefused !== undefined }, onRefused ? 0 : pause);
  }
}

function termsOf(properties: AddProperties): Terms {
  const { initialValue: known = 0, suggestValue = 0, forceSuggested } = properties;
  const limits = { ...properties, allowOverflow: false };
  return { ...limits, known, amount: known === 0 || forceSuggested ? within(suggestValue, limits) : known };
}

/** What the shopper sees is newer than the page's document as long as either is on its way. */
function bothOf(changing: Report, adding: Report): Reporting {
  return {
    get standing() {
      const { standing } = adding;
      // An amount that is only looked at is not the cart's.
      return standing === 'even' && changing.standing !== 'even' ? 'ahead' : standing;
    },
    get isLeft() {
      return changing.isLeft;
    },
    forget() {
      changing.forget();
      adding.forget();
    },
  };
}
