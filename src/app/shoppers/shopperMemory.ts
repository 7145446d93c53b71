import type { ActionCall } from '../../engine/actions/actionCall';
import { type ActionResult, emptyResult, endsSession, mayHaveSucceeded } from '../../engine/actions/response';
import { appText } from '../../platform/texts/appText';
import { type Change, parseControlChangeOrOrder } from './changes';
import {
  chipNames,
  initialControlValues,
  isSentOnlyWithOrder,
  prependHouseName,
  productNames,
  type Values,
} from './shopDocuments';
import type { SimulatedScreen } from './simulatedScreen';
import type { SimulationLog } from './simulationLog';

/** A press of "Order" or "Add". The shop must not accept the same press twice. */
export interface Order {
  /** The values that were on the screen when the shopper pressed the button, by the names of the controls. */
  readonly shownValues: Values;
  readonly buttonText: string;
  /** The controls whose values the shop receives only with this order. */
  readonly controlsSentWithOrder: readonly string[];
  /**
   * The page on which the button was pressed. As long as this page is open, the app can check whether the page has
   * changed.
   */
  readonly screen: SimulatedScreen;
  /**
   * Returns true if the app must send this order because the page hasn't changed since the shopper read it. Only
   * defined for the "Add" button. The app may hold back other orders for reasons that the page doesn't show, for
   * example because the request with an earlier choice got lost.
   */
  mustBeSent?(): boolean;
  arrivalCount: number;
  /** The outcome that the app has received. Undefined while there is no response. */
  outcome?: ActionResult['outcome'];
  /** Whether the shopper has read a message saying that the order may have reached the shop. */
  isReportedAsUncertain?: boolean;
  /** Whether the shopper pressed the button again after an earlier press was refused. */
  isRetry: boolean;
}

interface Choice {
  readonly value: string;
  /** The path of the page on which the value was chosen, with the prefix "tray " for a choice in the page's tray. */
  readonly location: string;
}

/** Remembers the shopper's choices and orders, and whether the app has told the shopper about each failure. */
export class ShopperMemory {
  /** All orders, keyed by the ID of the change that the order sends, such as "order,7" or "add,3". */
  readonly orders = new Map<string, Order>();
  /** The choices that the page must show: the latest one in each control since the last check. */
  readonly latestChoices = new Map<string, Choice>();
  /**
   * The values that the shop must store: the latest value of each control. A value is removed when the app has learned
   * that this value was refused or lost.
   */
  readonly expectedChoices = new Map<string, string>();
  /**
   * Values that the shop only receives with the next order: choices that aren't sent alone, and values that were
   * restored after a new sign-in.
   */
  readonly unsentChoices = new Map<string, string>();
  /**
   * Maps each chosen number to the control in which it was chosen. The shopper never chooses the same number twice, so
   * a number that appears in another control means that the app has mixed up the two controls.
   */
  readonly controlsByNumber = new Map<string, string>();
  /**
   * The controls with a refused change whose error message the shopper hasn't read yet. "sent": the refusal is on its
   * way. "received": the app has received the refusal.
   */
  readonly unreadRefusals = new Map<string, 'sent' | 'received'>();

  constructor(private readonly log: SimulationLog) {}

  /** Records a choice. Later checks expect that the page shows the choice, and that the shop stores it. */
  recordChoiceForLaterChecks(
    controlName: string,
    value: string,
    { house, path, prefixOfOpenTray }: SimulatedScreen,
  ): void {
    const name = prependHouseName(controlName, house);
    this.latestChoices.set(name, { value, location: prefixOfOpenTray + path });
    // Each number belongs to only one control, so a number on the wrong control shows that the app has mixed up two
    // controls. On/off values such as "yes" can't show this, because several controls may have them.
    if (!isOnOffControl(controlName)) this.controlsByNumber.set(value, name);
    if (isSentOnlyWithOrder(controlName, house)) {
      this.unsentChoices.set(name, value);
      return;
    }
    // The app sends the new value immediately, so no earlier value of this control is left to be sent with the next
    // order.
    this.unsentChoices.delete(name);
    // The shop stores only the controls in `initialControlValues`, and no searches.
    if (controlName in initialControlValues) this.expectedChoices.set(name, value);
  }

  /** Records a press of "Order" or "Add". Several presses of "Add" count as one order if they have the same ID. */
  recordPress(id: string, button: 'order' | 'add', shownValues: Values, screen: SimulatedScreen): Order {
    const order = this.orders.get(id) ?? this.createRecordOfOrder(button, shownValues, screen);
    this.orders.set(id, order);
    const wasRefusedBefore = this.unreadRefusals.get(button) === 'received';
    if (wasRefusedBefore) order.isRetry = true;
    return order;
  }

  private createRecordOfOrder(button: 'order' | 'add', shownValues: Values, screen: SimulatedScreen): Order {
    const isStillUnsent = (name: string) => shownValues[name] === this.unsentChoices.get(name);
    return {
      shownValues,
      buttonText: screen.readControl(button),
      controlsSentWithOrder: Object.keys(shownValues).filter(isStillUnsent),
      screen,
      arrivalCount: 0,
      isRetry: false,
    };
  }

  /** Called when the shop refuses changes without sending the corrected page. The app must then show a message. */
  expectMessageAboutRefusal(changes: readonly Change[]): void {
    for (const { name } of changes) this.unreadRefusals.set(name, 'sent');
  }

  /** Called when the app has received the result of a call. */
  recordOrderOutcomeOrFailedChange(call: ActionCall, result: ActionResult): void {
    const { outcome } = result;
    const { id, name } = parseControlChangeOrOrder(call.url, call.parameters);
    const order = this.orders.get(id);
    if (order) this.storeOutcomeAndReportNeedlessStop(id, order, outcome);
    else if (outcome !== 'done') this.log.add('app', `gets "${outcome}" for ${call.role} ${call.url}`);
    if (outcome !== 'done') this.recordFailure(name, result);
  }

  /** Called when a change was refused or lost. `name` is the control or the button. */
  private recordFailure(name: string, result: ActionResult): void {
    const isExpectedRefusal = result.outcome === 'refused' && this.unreadRefusals.has(name);
    if (isExpectedRefusal) this.unreadRefusals.set(name, 'received');
    // The shop won't store a value that was refused or lost. But when a session has ended, the app restores the value
    // after the next sign-in, and the shop still gets it.
    if (!endsSession(result)) this.expectedChoices.delete(name);
  }

  private storeOutcomeAndReportNeedlessStop(id: string, order: Order, outcome: ActionResult['outcome']): void {
    this.log.add('app', `gets "${outcome}" for ${id}`);
    order.outcome = outcome;
    const isStoppedWithoutReason = outcome === 'outdated' && order.mustBeSent?.();
    if (isStoppedWithoutReason) this.log.addFault(`the app hasn't sent ${id}, although the page hasn't changed`);
  }

  /**
   * Called when the shopper has read a message of the app. `possibleOrders` are the orders to which the message may
   * refer.
   */
  recordReadMessage(message: string, possibleOrders: readonly Order[]): void {
    this.unreadRefusals.clear();
    if (message !== appText('unsureMessage')) return;
    for (const order of possibleOrders) order.isReportedAsUncertain = true;
    // The shopper may have seen the error message because a press of the "wrap" button failed. The app doesn't retry
    // such a press, so the shop may have the old or the new value.
    this.expectedChoices.delete('wrap');
  }

  /**
   * Forgets all orders and refusals, so that no messages about them are expected. Called when the session has ended:
   * the sign-in page has replaced the app and its messages, and nobody knows which of them the shopper has read.
   */
  forgetOrdersAndUnreadRefusals(): void {
    this.orders.clear();
    this.unreadRefusals.clear();
  }

  /**
   * Records which choices the shop receives with the next order, because the app restores them after a new sign-in.
   * `valuesStoredAtSignOut` are the values that the shop had stored when the session ended. They aren't sent again.
   */
  expectUnstoredChoicesInNextOrder(valuesStoredAtSignOut: Values): void {
    for (const [name, { value }] of this.latestChoices) {
      const wasStored = value === valuesStoredAtSignOut[name];
      // The app sends the amounts of products at once, and not with the next order.
      const isAmount = productNames.includes(name);
      if (!wasStored && !isAmount) this.unsentChoices.set(name, value);
    }
    // The app doesn't restore "wrap". The button is a toggle, so a second press could undo the first. The shop may
    // therefore have either value.
    this.unsentChoices.delete('wrap');
    this.expectedChoices.delete('wrap');
  }

  /** Describes the refused changes and uncertain orders for which the shopper hasn't read a message. */
  describeFailuresNotShownToShopper(): readonly string[] {
    const refusals = [...this.unreadRefusals.keys()].map((name) => `no message has said that ${name} was refused`);
    const orders = [...this.orders]
      .filter(([, order]) => mayBePlacedAgain(order))
      .map(([id, { arrivalCount, outcome }]) => {
        return `no message was about ${id}, which arrived ${arrivalCount} times with the outcome "${outcome}"`;
      });
    return [...refusals, ...orders];
  }
}

/**
 * Whether an order may have reached the shop although the shopper has read no message about the order. The shopper
 * might then place the order again.
 */
function mayBePlacedAgain({ outcome, isReportedAsUncertain }: Order): boolean {
  const mayHaveArrived = outcome === undefined || mayHaveSucceeded({ ...emptyResult, outcome });
  return mayHaveArrived && !isReportedAsUncertain;
}

/** Whether a press switches the control between two values. */
export function isOnOffControl(controlName: string): boolean {
  return controlName === 'wrap' || chipNames.includes(controlName);
}
