import { DebouncedChange, type UnsentChange } from '../../engine/actions/pageOutbox';
import type { Settled, Trigger } from '../../engine/nodes/resolveProperties';
import type { Listener } from '../../engine/state/listeners';
import type { RecordOf } from '../../records/record';
import { asOne } from './amount';
import type { QuantityAddDefinition } from './definitions';
import { findEverywhere } from './everywhere';
import { within } from './limits';
import { type Around, type Change, Picker, type PickerPage, type Terms } from './picker';
import { warningAt } from './quantityModel';

/** So many milliseconds after a change its action runs. */
const pause = 800;

type Definition = Settled<RecordOf<typeof QuantityAddDefinition>>;
export type AddProperties = Omit<Definition, 'forceSuggested'> & Partial<Definition>;
export type Values = Readonly<Record<string, string>> & { readonly quantity: string };

/**
 * A "quantityAdd": the shopper chooses an amount, and puts it into the cart with a button. What the backend is known to
 * have is what the cart has. The values that the page sends follow each change at once; the change's action runs later.
 */
export class AddModel {
  readonly picker: Picker;
  private readonly changing: DebouncedChange;
  private readonly adding: DebouncedChange;

  constructor(
    protected properties: AddProperties,
    protected readonly page: PickerPage,
    around: Around,
  ) {
    this.changing = new DebouncedChange(page.outbox);
    this.adding = new DebouncedChange(page.outbox);
    this.picker = new Picker(termsOf(properties), around, page);
    this.picker.onChange = (change) => this.follow(change);
    this.picker.sent = () => this.sent();
  }

  attach(around: Around): () => void {
    const end = this.picker.attach(around);
    return () => {
      end();
      this.changing.send();
    };
  }

  update(properties: AddProperties): void {
    this.properties = properties;
    this.picker.update(termsOf(properties));
  }

  get isTouched(): boolean {
    return this.pickers.some((picker) => picker.isTouched);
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
    const { initialValidation } = this.properties;
    const { amount, isChanged } = this.picker.view();
    return isChanged ? warningAt(amount, this.properties) !== undefined : initialValidation;
  }

  /** All that the button puts into the cart. */
  get pickers(): readonly Picker[] {
    return [this.picker];
  }

  private get isInCart(): boolean {
    return this.pickers.every(({ amount: { shown, known } }) => shown === known);
  }

  /** The shopper puts the amount into the cart. */
  add(): void {
    this.picker.endTyping();
    const { disabled, isLoading, onAddPressed } = this.properties;
    if (disabled || isLoading || this.isInCart) return;
    const values = this.values(this.picker.view().known);
    const callbacks = asOne(this.pickers.map((picker) => picker.amount.callbacksForAdding()));
    this.page.inputValues.readFrom(this.picker);
    if (!onAddPressed) return;
    const run: UnsentChange['run'] = (more) => onAddPressed(values, values.quantity, more);
    this.adding.schedule({ run, ...callbacks });
  }

  private follow({ before, method }: Change): void {
    const { enableBlur, onBlur, onChanged } = this.properties;
    this.tellChange(enableBlur ? onBlur : onChanged, this.picker, this.values(before, method));
  }

  /** The cart has not got it yet, so whatever comes of this takes nothing back. */
  protected tellChange(action: Trigger | undefined, { amount }: Picker, values: Values): void {
    if (!action) return;
    const { shown } = amount;
    const run: UnsentChange['run'] = (more) => action(values, String(shown), more);
    this.changing.schedule({ run, isReplaced: () => amount.shown !== shown }, pause);
  }

  protected sent(): Values {
    const { identifier, hType: type } = this.properties;
    return { identifier, type, quantity: String(this.picker.view().amount) };
  }

  protected values(before: number, _method?: Change['method']): Values {
    return { ...this.sent(), oldQuantity: String(before) };
  }
}

function termsOf(properties: AddProperties): Terms {
  const { initialValue: known = 0, suggestValue = 0, forceSuggested } = properties;
  const everywhere = findEverywhere(properties.identifier, properties.hType, properties.onAddPressed);
  const limits = { ...properties, everywhere, allowOverflow: false };
  return { ...limits, known, amount: known === 0 || forceSuggested ? within(suggestValue, limits) : known };
}
