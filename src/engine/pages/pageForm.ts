import { retryFailedRequests } from '../../platform/connectivity';
import type { Layer } from '../overlays/layer';

/** An input inside a "form". */
export interface FormField {
  /** What the shopper fills in: it gets the focus when its value is the first that is wrong. */
  readonly element: HTMLElement | null;
  isValid(): boolean;
  /** What is wrong with it shows, and withholds nothing. */
  readonly isSentAnyway?: boolean;
  /** Shows what is wrong with the value. */
  showError(): void;
  /** Adds the value to the page's input values. */
  addValueToRequest(): void;
  /** Hears that the shopper has sent the form, and whether it has been saved. What it runs for that says `isFromForm`. */
  handleFormSent?(isSaved: boolean): void;
}

/** The inputs that are looked at before a page sends anything. */
export class PageForm {
  private readonly fields = new Set<FormField>();
  /** Where the page has something to fill in whose code has not come. */
  private readonly missingPlaces = new Set<HTMLElement>();
  private formCount = 0;

  /** The page has a "form" on screen, wherever that is. */
  get hasFormOnScreen(): boolean {
    return this.formCount > 0;
  }

  /** A "form" has come on screen. The result is for when it goes. */
  registerFormOnScreen(): () => void {
    this.formCount++;
    return () => void this.formCount--;
  }

  /** The result takes the field away again. */
  addField(field: FormField): () => void {
    this.fields.add(field);
    return () => void this.fields.delete(field);
  }

  /** The place is hidden until the shopper needs what belongs there. The result is for when that has come. */
  addMissingField(place: HTMLElement): () => void {
    this.missingPlaces.add(place);
    return () => void this.missingPlaces.delete(place);
  }

  /**
   * Asks once more for all that has not come, and leads the shopper to the first, out of the tray that covers it. False when
   * nothing is missing.
   */
  retryAndShowMissingFields(tray: Pick<Layer, 'close'> | undefined): boolean {
    if (this.missingPlaces.size === 0) return false;
    for (const place of this.missingPlaces) place.hidden = false;
    if (focusFirst([...this.missingPlaces])?.closest('[inert]')) tray?.close();
    retryFailedRequests();
    return true;
  }

  /**
   * The fields are saved when nothing is wrong in any of them that keeps back the form. The result has those that are
   * faulty. Nobody hears of it: a part of the page that asks for something by itself only takes the values along.
   */
  addValuesUnlessInvalid(): readonly FormField[] {
    const faulty = [...this.fields].filter((field) => !field.isValid());
    if (mayBeSent(faulty)) for (const field of this.fields) field.addValueToRequest();
    return faulty;
  }

  /**
   * The same for whoever sends the form. Faults show when the shopper has pressed something for that, and not while the
   * form `isBeingFilledIn`. True when they have been led to a fault.
   */
  addValuesOrFocusError(isBeingFilledIn: boolean): boolean {
    const faulty = this.addValuesUnlessInvalid();
    for (const field of this.fields) field.handleFormSent?.(mayBeSent(faulty));
    if (faulty.length === 0 || isBeingFilledIn || !this.isPressOutsideFields()) return false;
    for (const field of faulty) field.showError();
    focusFirst(faulty.flatMap(({ element }) => element ?? []));
    return true;
  }

  /** Whether this happens because of a press outside the fields. */
  private isPressOutsideFields(): boolean {
    const press = globalThis.event;
    return press?.type === 'click' && ![...this.fields].some(({ element }) => element?.contains(press.target as Node));
  }
}

function mayBeSent(faulty: readonly FormField[]): boolean {
  return faulty.every(({ isSentAnyway }) => isSentAnyway);
}

function focusFirst(elements: HTMLElement[]): HTMLElement | undefined {
  const [first] = elements.sort(compareDocumentOrder);
  first?.focus({ preventScroll: true });
  first?.scrollIntoView({ block: 'center', behavior: 'smooth' });
  return first;
}

function compareDocumentOrder(one: HTMLElement, other: HTMLElement): number {
  return one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING ? 1 : -1;
}
