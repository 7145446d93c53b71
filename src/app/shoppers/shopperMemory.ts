import type { ActionCall } from '../../engine/actions/actionCall';
import { type ActionResult, emptyResult, endsSession, mayHaveSucceeded } from '../../engine/actions/response';
import { readChange } from './changes';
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

/** An order, or a press of "Add". The app must send each of them at most once. */
export interface Order {
  /** The values that were on the screen when the shopper pressed the button, by the names of the controls. */
  readonly shownValues: Values;
  readonly buttonText: string;
  /** The controls whose values the shop receives only with this order. */
  readonly controlsSentWithOrder: readonly string[];
  /** The page on which the button was pressed. While the page is open, the app can check whether it has changed. */
  readonly screen: SimulatedScreen;
  /**
   * Whether the page is unchanged since the shopper read it, so that the app has no reason to hold the order back. Only
   * set for the "Add" button: other orders may be held back for reasons that the page doesn't show, such as a choice
   * that got lost.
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

/** Remembers the shopper's choices and orders, and which of their failures the app has reported to the shopper. */
export class ShopperMemory {
  /** All orders, keyed by the ID of the change that the order sends, such as "order,7" or "add,3". */
  readonly orders = new Map<string, Order>();
  /** The choices that the page must show: the latest one in each control since the last check. */
  readonly latestChoices = new Map<string, Choice>();
  /**
   * The values that the shop must store: the latest one in each control. A value is removed when the shopper has been
   * told that it was refused or lost.
   */
  readonly expectedChoices = new Map<string, string>();
  /**
   * Values that the shop only receives with the next order: choices that aren't sent alone, and values that were
   * restored after a new sign-in.
   */
  readonly unsentChoices = new Map<string, string>();
  /**
   * The control for which each number was chosen. Each number is used only once, so that a value in the wrong control
   * is noticed.
   */
  readonly controlsByNumber = new Map<string, string>();
  /**
   * The controls whose change was refused, until the shopper has read the message about that. The value tells whether
   * the app has received the refusal.
   */
  readonly unreadRefusals = new Map<string, 'sent' | 'received'>();

  constructor(private readonly log: SimulationLog) {}

  /** Remembers a choice, which the page must show from now on and the shop must store. */
  recordChoiceForLaterChecks(
    controlName: string,
    value: string,
    { house, path, prefixOfOpenTray }: SimulatedScreen,
  ): void {
    const name = prependHouseName(controlName, house);
    this.latestChoices.set(name, { value, location: prefixOfOpenTray + path });
    // If the day was set to 7 and the size shows 7, the app has mixed up two controls. Only numbers can reveal this,
    // because each number is chosen only once, while several controls may have the value "yes".
    if (!isOnOffControl(controlName)) this.controlsByNumber.set(value, name);
    if (isSentOnlyWithOrder(controlName, house)) this.unsentChoices.set(name, value);
    else this.expectInShop(controlName, name, value);
  }

  /** Remembers a choice that the app sends at once. `name` is the name under which the shop stores it. */
  private expectInShop(controlName: string, name: string, value: string): void {
    // An older value of the same control may have been waiting for the next order. It must not be sent any more.
    this.unsentChoices.delete(name);
    // The shop only stores the values of the controls in `initialControlValues`. It doesn't store searches.
    if (controlName in initialControlValues) this.expectedChoices.set(name, value);
  }

  /** Records a press of "Order" or "Add". Several presses of "Add" count as one order if they have the same ID. */
  recordPress(id: string, button: 'order' | 'add', shownValues: Values, screen: SimulatedScreen): Order {
    // The app hasn't sent some of the values that the shopper sees. The shop receives these values together with this
    // order.
    const isStillUnsent = (name: string) => shownValues[name] === this.unsentChoices.get(name);
    const order: Order = this.orders.get(id) ?? {
      shownValues,
      buttonText: screen.readControl(button),
      controlsSentWithOrder: Object.keys(shownValues).filter(isStillUnsent),
      screen,
      arrivalCount: 0,
      isRetry: false,
    };
    // The shop has refused an earlier press of this button, and the app has received the refusal.
    const hasBeenRefused = this.unreadRefusals.get(button) === 'received';
    if (hasBeenRefused) order.isRetry = true;
    this.orders.set(id, order);
    return order;
  }

  /** Called when the app has received the result of a call. */
  recordResult({ url, role, parameters }: ActionCall, result: ActionResult): void {
    const { outcome } = result;
    const { id, name } = readChange(url, parameters);
    const order = this.orders.get(id);
    if (order) this.recordAndCheckOutcomeOfOrder(id, order, outcome);
    else if (outcome !== 'done') this.log.add(`  hears of ${role} ${url}: ${outcome}`);
    if (outcome !== 'done') this.stopExpectingFailedChoice(name, result);
  }

  private stopExpectingFailedChoice(name: string, result: ActionResult): void {
    const isRefusal = result.outcome === 'refused' && this.unreadRefusals.has(name);
    if (isRefusal) this.unreadRefusals.set(name, 'received');
    // If the session has ended, the app restores the shopper's values after the next sign-in, so the shop will still
    // get them.
    if (!endsSession(result)) this.expectedChoices.delete(name);
  }

  private recordAndCheckOutcomeOfOrder(id: string, order: Order, outcome: ActionResult['outcome']): void {
    this.log.add(`  hears of ${id}: ${outcome}`);
    order.outcome = outcome;
    if (outcome === 'outdated' && order.mustBeSent?.()) this.log.addFault(`${id} is stopped for nothing`);
  }

  /** Called when the shopper has read that these orders may or may not have reached the shop. */
  markOrdersAndWrapAsUncertain(orders: readonly Order[]): void {
    for (const order of orders) order.isReportedAsUncertain = true;
    // The message may have been about a press of the "wrap" button that got lost. The app doesn't repeat such a press,
    // so the shop may have the old or the new value.
    this.expectedChoices.delete('wrap');
  }

  /**
   * Called after a new sign-in, which restarts the app. Forgets all orders, and expects the restored choices to be sent
   * with the next order. `storedAtSignOut` are the values that the shop had stored when the shopper went to the sign-in
   * page.
   */
  forgetOrdersAndExpectUnstoredChoices(storedAtSignOut: Values): void {
    // The sign-in page has replaced the app, so nobody knows which results of orders the shopper has read.
    this.orders.clear();
    this.unreadRefusals.clear();
    // "wrap" is a button that switches a value on and off. The app doesn't repeat a press, which could switch the value
    // back. So the press has either reached the shop or was lost.
    this.expectedChoices.delete('wrap');
    for (const [name, { value }] of this.latestChoices) {
      // After the sign-in, the app puts typed and selected values back into their inputs, and sends them with the next
      // order. The amounts of products are sent immediately, and "wrap" has no input.
      const waitsForOrder = name !== 'wrap' && !productNames.includes(name);
      const wasStored = value === storedAtSignOut[name];
      if (waitsForOrder && !wasStored) this.unsentChoices.set(name, value);
    }
  }

  /** Describes the refused changes and uncertain orders about which the shopper has read nothing. */
  describeUnreportedFailures(): readonly string[] {
    const refusals = [...this.unreadRefusals.keys()].map((name) => `nobody has said that ${name} was refused`);
    const orders = [...this.orders]
      .filter(([, order]) => mayBePlacedAgain(order))
      .map(([id, { arrivalCount, outcome }]) => {
        return `nobody heard of ${id}, which arrived ${arrivalCount} times: ${outcome}`;
      });
    return [...refusals, ...orders];
  }
}

/** Whether an order may have reached the shop without the shopper being told. The shopper might then place it again. */
function mayBePlacedAgain({ outcome, isReportedAsUncertain }: Order): boolean {
  const mayHaveArrived = outcome === undefined || mayHaveSucceeded({ ...emptyResult, outcome });
  return mayHaveArrived && !isReportedAsUncertain;
}

/** Whether a press switches the control between two values. */
export function isOnOffControl(controlName: string): boolean {
  return controlName === 'wrap' || chipNames.includes(controlName);
}
