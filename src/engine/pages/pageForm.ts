import { dispatchOnlineEventToRetryRequests } from '../../platform/connectivity';
import type { Layer } from '../overlays/layer';

/** An input inside a "form" component. */
export interface FormField {
  /** The element that gets the focus if this is the first invalid field; null if the field is always valid. */
  readonly element: HTMLElement | null;
  isValid(): boolean;
  /** Whether the form is sent even if this field is invalid. The error is still shown. */
  readonly isSentAnyway?: boolean;
  /** Shows the field's error message, or hides it if the field has no error. */
  showOrHideError(): void;
  /** Adds the field's value to the page's requests. */
  addValueToRequest(): void;
  /**
   * Called when the shopper tries to send the form. Actions that run in `findErrorAndReportValidity` or `save` set
   * `isFromForm`, so that the form isn't validated a second time.
   */
  findErrorAndReportValidity?(): void;
  /** Called after `findErrorAndReportValidity`, unless an invalid field prevents the form from being sent. */
  save?(): void;
}

/** The form fields of a page. They are validated before the page sends a request. */
export class PageForm {
  private readonly fields = new Set<FormField>();
  /** The elements that take the place of fields whose code couldn't be loaded yet. */
  private readonly missingFields = new Set<HTMLElement>();
  private mountedFormCount = 0;

  /** Whether a "form" component is mounted, either on the page or in an overlay above it. */
  get hasMountedForm(): boolean {
    return this.mountedFormCount > 0;
  }

  /** Call this when a "form" component is mounted, and the returned function when it is unmounted. */
  countMountedForm(): () => void {
    this.mountedFormCount++;
    return () => void this.mountedFormCount--;
  }

  /** Adds a field. Returns a function that removes it. */
  addField(field: FormField): () => void {
    this.fields.add(field);
    return () => void this.fields.delete(field);
  }

  /**
   * Registers the element that is shown in place of a field while the field's code isn't loaded. The element is hidden
   * until the shopper tries to send the form. Returns a function that removes the element from the list. Call it when
   * the field has been loaded.
   */
  addUnloadedField(place: HTMLElement): () => void {
    this.missingFields.add(place);
    return () => void this.missingFields.delete(place);
  }

  /** Whether the code of at least one field is still missing. */
  get hasFieldsWithUnloadedCode(): boolean {
    return this.missingFields.size > 0;
  }

  /**
   * Scrolls to the first field whose code couldn't be loaded, and tries again to load the code. If the field is on the
   * page below `trayThatMayCoverField`, the tray closes.
   */
  revealUnloadedFieldAndRetryLoading(trayThatMayCoverField: Pick<Layer, 'close'> | undefined): void {
    for (const place of this.missingFields) place.hidden = false;
    const firstPlace = focusFirst([...this.missingFields]);
    const isBelowTray = firstPlace?.closest('[inert]');
    if (isBelowTray) trayThatMayCoverField?.close();
    // Fields whose code couldn't be loaded retry on the browser's `online` event. Dispatch this event now, so that they
    // retry immediately.
    dispatchOnlineEventToRetryRequests();
  }

  private findInvalidFields(): readonly FormField[] {
    return [...this.fields].filter((field) => !field.isValid());
  }

  /**
   * Adds the values of all fields to the page's requests, unless an invalid field prevents that. Shows no errors, so it
   * can be called for automatic requests while the shopper is still filling in the form.
   */
  addValuesUnlessBlocked(): void {
    if (canBeSentDespite(this.findInvalidFields())) this.addValues();
  }

  private addValues(): void {
    for (const field of this.fields) field.addValueToRequest();
  }

  /**
   * Call this when an action sends the form. Adds the values of all fields to the request, unless an invalid field
   * prevents that. If the shopper has pressed a button, also shows the errors and focuses the first invalid field.
   *
   * `isBeingFilledIn` tells whether the action runs because the shopper has chosen something in a field. If so, errors
   * stay hidden.
   */
  submit(isBeingFilledIn: boolean): { readonly hasShownErrors: boolean } {
    const invalidFields = this.findInvalidFields();
    const canBeSent = canBeSentDespite(invalidFields);
    if (canBeSent) this.addValues();
    this.runFieldActions(canBeSent);
    const mustShowErrors = invalidFields.length > 0 && !isBeingFilledIn && this.isPressOutsideFields();
    if (mustShowErrors) showErrorsAndFocusFirst(invalidFields);
    return { hasShownErrors: mustShowErrors };
  }

  /**
   * Runs the actions that the document defines for the fields of the form. `onValidated` always runs, and is told
   * whether its field is valid. `onSaved` only runs if the form can be sent.
   */
  private runFieldActions(canBeSent: boolean): void {
    for (const field of this.fields) {
      field.findErrorAndReportValidity?.();
      if (canBeSent) field.save?.();
    }
  }

  /**
   * Whether the current event is a tap outside the form fields, such as on a button. A tap on a field may also send the
   * form, but then the shopper is still filling it in, so it is too early for error messages.
   */
  private isPressOutsideFields(): boolean {
    const press = globalThis.event;
    return press?.type === 'click' && ![...this.fields].some(({ element }) => element?.contains(press.target as Node));
  }
}

/** Whether the form can be sent although these fields are invalid. */
function canBeSentDespite(invalidFields: readonly FormField[]): boolean {
  return invalidFields.every(({ isSentAnyway }) => isSentAnyway);
}

function showErrorsAndFocusFirst(invalidFields: readonly FormField[]): void {
  for (const field of invalidFields) field.showOrHideError();
  focusFirst(invalidFields.flatMap(({ element }) => element ?? []));
}

/** Focuses the element that comes first on the page, and scrolls to it. */
function focusFirst(elements: HTMLElement[]): HTMLElement | undefined {
  const [first] = elements.sort(compareDocumentOrder);
  first?.focus({ preventScroll: true });
  first?.scrollIntoView({ block: 'center', behavior: 'smooth' });
  return first;
}

function compareDocumentOrder(one: HTMLElement, other: HTMLElement): number {
  return one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING ? 1 : -1;
}
