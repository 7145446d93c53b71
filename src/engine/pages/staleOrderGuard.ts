import { isMap, type JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import { CallParameters } from '../actions/callParameters';
import type { Obstacle, QueueEntry } from '../actions/queueEntry';
import { outdatedResult, unansweredResult } from '../actions/response';
import { getFilledTemplateCopiesOrNone, type StoredTemplate } from '../nodes/templates';
import type { ContextDataStore } from '../state/contextDataStore';
import type { ContextState } from '../state/contextState';
import type { Edit, Timeline } from '../state/timeline';
import type { PageLoads } from './pageLoads';

/** The page on which the shopper has pressed an order button. Contains only the members that `StaleOrderGuard` uses. */
interface Page {
  readonly isClosed: boolean;
  /**
   * The page to reload if this page is outdated: this page itself or, if it has no URL of its own, the page that
   * contains it.
   */
  readonly nearestPageWithUrl: { readonly loads: Pick<PageLoads, 'isLoading' | 'neededReload'> };
  readonly content: { readonly latestPage?: unknown };
  readonly scope: {
    readonly timeline: Timeline;
    readonly states: ContextDataStore;
    readonly templates: readonly StoredTemplate[];
  };
}

/**
 * Protects shoppers who press "Order" on an outdated page. The order waits until the page has reloaded. If the page now
 * shows another total, for example, the order isn't sent.
 */
export class StaleOrderGuard {
  private readonly pressedAt: number;
  /**
   * The parameters of the pressed button, but with its texts as they were before the tap changed them. Undefined if the
   * latest version of the page no longer has this button.
   */
  private readonly button: unknown;
  /** The page's states by id. They are kept here, because the page's store removes its states when the page closes. */
  private readonly knownStates = new Map<string | undefined, ContextState | undefined>();
  private latestReload: QueueEntry | undefined;
  /** How many more times the page is reloaded before the order is given up. */
  private reloadsLeft = 3;

  constructor(
    private readonly page: Page,
    button: JsonMap | undefined,
    private readonly tap: Edit | undefined,
  ) {
    this.pressedAt = page.scope.timeline.currentLogicalTime;
    const shownButton = this.rebuildContentAsSeenBeforeTap(button);
    if (this.isButtonUnchangedOnPage(shownButton)) this.button = shownButton;
  }

  /**
   * Returns what still blocks the order, or undefined if the order can be sent. If an outdated page blocks the order,
   * the queue must call `reloadPage` on the returned obstacle. `requestPage` is the function that sends the request for
   * this reload.
   */
  findObstacle(requestPage: () => QueueEntry): Obstacle | undefined {
    // If the page is closed, it can't be reloaded, so its order doesn't wait for a reload.
    if (this.page.isClosed) return this.findChangeShopperHadNotSeen();
    const { isLoading, neededReload } = this.page.nearestPageWithUrl.loads;
    if (isLoading) return { rule: 'waits' };
    // Reload successfully only once. The page may be outdated again afterwards, because a change in another queue is
    // still pending, but the order doesn't wait for other queues.
    const hasReloaded = this.latestReload?.answer?.render !== undefined;
    if (!neededReload || hasReloaded) return this.findChangeShopperHadNotSeen();
    // If all attempts to reload the page have failed, the order is given up.
    if (this.reloadsLeft === 0) return { rule: 'lostPage', result: unansweredResult };
    const reloadPage = () => {
      this.reloadsLeft--;
      this.latestReload = requestPage();
    };
    return { rule: 'waits', reloadPage };
  }

  /**
   * Returns an obstacle if something has changed since the tap: the value of a control, or the text or action of the
   * button.
   */
  private findChangeShopperHadNotSeen(): Obstacle | undefined {
    const { page, pressedAt, button } = this;
    const hasControlChanged = page.scope.timeline.wasPageOutdatedAt(pressedAt);
    const hasButtonChanged = button !== undefined && !this.isButtonUnchangedOnPage(button);
    return hasControlChanged || hasButtonChanged ? { rule: 'otherValues', result: outdatedResult } : undefined;
  }

  private isButtonUnchangedOnPage(shownButton: unknown): boolean {
    return contains(this.rebuildContentAsSeenBeforeTap(this.page.content.latestPage), shownButton);
  }

  /**
   * Returns a part of the page's document with the texts that the shopper saw before the tap. Bindings to the page's
   * state are replaced by their values, and changes made by the tap itself (from "Pay $10" to "One moment") are left
   * out.
   *
   * Example: `{ text: { reactivePath: 'total' } }` becomes `{ text: 'Pay $10' }`. After a reload, these texts are
   * compared to check that the pressed button still means the same, and hasn't become "Pay $12".
   */
  private rebuildContentAsSeenBeforeTap(documentPart: unknown, state?: ContextState): unknown {
    if (Array.isArray(documentPart)) return documentPart.map((item) => this.rebuildContentAsSeenBeforeTap(item, state));
    if (!isMap(documentPart)) return documentPart;
    const { reactivePath, value, values } = documentPart;
    const isBoundToState = typeof reactivePath === 'string';
    // Until the state has a value, the page shows the `value` or `values` of the document.
    if (isBoundToState) return state?.getWithout(this.tap, reactivePath) ?? value ?? values;
    return this.extractNodeShownBeforeTap(documentPart, state);
  }

  /**
   * Returns a node as the shopper saw it before the tap. Adds what the document doesn't contain: the values that the
   * node's action sends, and the copies that the page shows if the node has a template.
   */
  private extractNodeShownBeforeTap(node: JsonMap, state?: ContextState): JsonMap {
    const templateCopies = getFilledTemplateCopiesOrNone(this.page.scope.templates, node);
    return {
      ...this.extractPropertiesShownBeforeTap(node, state),
      ...this.extractSentStatesWithoutTapChanges(node),
      templateCopies: this.rebuildContentAsSeenBeforeTap(templateCopies, state),
    };
  }

  private extractPropertiesShownBeforeTap(node: JsonMap, outerState?: ContextState): JsonMap {
    // If a node has a `context`, the node and everything inside it use the state with the context's id.
    const state = isMap(node.context) ? this.findState(node.context.id) : outerState;
    const properties = Object.entries(omitKeysAndIds(node));
    return Object.fromEntries(
      properties.map(([name, part]) => [name, this.rebuildContentAsSeenBeforeTap(part, state)]),
    );
  }

  /**
   * Returns the values of the states listed in `fromContext`, as they were before the tap. Comparing them later shows
   * whether the order has changed since the tap, even if the button looks the same. For example, the total may be
   * stored only in a state.
   */
  private extractSentStatesWithoutTapChanges({ fromContext }: JsonMap): JsonMap | undefined {
    if (fromContext === undefined) return undefined;
    const states = CallParameters.read({ fromContext }).fromContext.map((id) => this.findState(id));
    return { sentStateValues: states.map((state) => state && Object.fromEntries(state.valuesWithout(this.tap))) };
  }

  /**
   * Returns the state with this id, even if its page has been closed since. The id null stands for the state without a
   * name.
   */
  private findState(idInDocument: unknown): ContextState | undefined {
    const id = idInDocument === null ? undefined : String(idInDocument);
    const state = this.page.scope.states.findOrCreateDeclaredState(id) ?? this.knownStates.get(id);
    this.knownStates.set(id, state);
    return state;
  }
}

/**
 * Returns the properties of a node that can be compared between two versions of the page. Keys and ids are left out,
 * because the backend may create new ones for each version.
 */
function omitKeysAndIds(node: JsonMap): JsonMap {
  const properties = Object.entries(node).filter(([name]) => !ignoredNames.has(name));
  // The URL of an action may contain the key of its node.
  const withoutKey = (value: unknown) => (typeof value === 'string' ? removeKeyFromUrl(value, node.key) : value);
  return Object.fromEntries(properties.map(([name, value]) => [name, withoutKey(value)]));
}

/**
 * Removes a node's key from the parameters of a URL, such as "/payment?key=7f3a". The key can differ between two
 * versions of a page. Without the key, the same button has the same URL in both versions, so it is recognized.
 */
function removeKeyFromUrl(text: string, key: unknown): string {
  return text.replaceAll(`=${key}`, (match, start: number) => {
    const isWholeValue = /^([&#]|$)/.test(text.slice(start + match.length));
    return isWholeValue ? '=' : match;
  });
}

/** Whether `part`, or anything nested inside it, equals `wanted`. */
function contains(part: unknown, wanted: unknown): boolean {
  if (typeof part !== 'object' || part === null) return false;
  return deepEqual(part, wanted) || Object.values(part).some((inner) => contains(inner, wanted));
}

/**
 * Properties that may differ between two versions of a page although the shopper sees no difference: keys, ids, and the
 * start values of states.
 */
const ignoredNames: ReadonlySet<string> = new Set(['key', 'scrollKey', 'nodeId', 'contextData']);
