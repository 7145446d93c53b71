import { isMap, type JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import { CallParameters } from '../actions/callParameters';
import type { Obstacle, QueueEntry } from '../actions/queueEntry';
import { outdatedResult, unansweredResult } from '../actions/response';
import { fillTemplate, type StoredTemplate } from '../nodes/templates';
import type { ContextDataStore } from '../state/contextDataStore';
import type { ContextState } from '../state/contextState';
import type { Edit, Timeline } from '../state/timeline';
import type { PageLoads } from './pageLoads';

/** The page on which the shopper has pressed an order button. Lists only the members that the guard needs. */
interface Page {
  readonly isClosed: boolean;
  /** The page that is reloaded if this one is outdated. */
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
   * The parameters of the pressed button, with the texts that it showed before the tap. Undefined if the latest page no
   * longer has this button.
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
    const shownButton = this.extractContentShownBeforeTap(button);
    if (this.isButtonUnchangedOnPage(shownButton)) this.button = shownButton;
  }

  /**
   * Returns why the order can't be sent yet, or undefined if it can. If the page is outdated, the queue has to call the
   * obstacle's `reloadPage`, which uses `requestPage`.
   */
  findObstacle(requestPage: () => QueueEntry): Obstacle | undefined {
    // A closed page can't be reloaded, so its order doesn't wait for a reload.
    if (this.page.isClosed) return this.findChangeSinceTap();
    const { isLoading, neededReload } = this.page.nearestPageWithUrl.loads;
    if (isLoading) return { rule: 'waits' };
    // After a successful reload the page may be outdated again, because another queue still has a pending change. The
    // order doesn't wait for that change.
    const hasReloaded = this.latestReload?.answer?.render !== undefined;
    if (!neededReload || hasReloaded) return this.findChangeSinceTap();
    // All attempts to reload the page have failed, so the order is given up.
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
  private findChangeSinceTap(): Obstacle | undefined {
    const { page, pressedAt, button } = this;
    const hasControlChanged = page.scope.timeline.wasPageOutdatedAt(pressedAt);
    const hasButtonChanged = button !== undefined && !this.isButtonUnchangedOnPage(button);
    return hasControlChanged || hasButtonChanged ? { rule: 'otherValues', result: outdatedResult } : undefined;
  }

  private isButtonUnchangedOnPage(shownButton: unknown): boolean {
    return contains(this.extractContentShownBeforeTap(this.page.content.latestPage), shownButton);
  }

  /**
   * Returns a part of the page's document as the shopper sees it, with values in place of the bindings to the page's
   * state. The guard compares the pressed button with the buttons of the reloaded page in this form: "Pay $10" may have
   * become "Pay $12".
   *
   * Changes that the tap itself has made are left out, such as a label that goes from "Pay $10" to "One moment".
   */
  private extractContentShownBeforeTap(documentPart: unknown, state?: ContextState): unknown {
    if (Array.isArray(documentPart)) return documentPart.map((item) => this.extractContentShownBeforeTap(item, state));
    if (!isMap(documentPart)) return documentPart;
    const { reactivePath, value, values } = documentPart;
    const isBoundToState = typeof reactivePath === 'string';
    // Until the state has a value, the page shows the `value` or `values` of the document.
    if (isBoundToState) return state?.getWithout(this.tap, reactivePath) ?? value ?? values;
    // A node with a template shows copies of this template, which aren't a part of the document.
    const templateCopies = fillTemplate(this.page.scope.templates, documentPart);
    return {
      ...this.extractComparablePropertiesBeforeTap(documentPart, state),
      ...this.extractSentStatesWithoutTapChanges(documentPart),
      templateCopies: templateCopies.map((copy) => this.extractContentShownBeforeTap(copy, state)),
    };
  }

  /**
   * Returns the properties of a node that are the same in every version of the page, unless something has changed for
   * the shopper. Keys and ids are left out, because the backend may create new ones for each version.
   */
  private extractComparablePropertiesBeforeTap(node: JsonMap, outerState?: ContextState): JsonMap {
    // If a node has a `context`, the node and everything inside it use the state with the context's id.
    const state = isMap(node.context) ? this.findState(node.context.id) : outerState;
    const properties = Object.entries(node).filter(([name]) => !ignoredNames.has(name));
    const comparable = properties.map(([name, inner]) => [
      name,
      // The URL of an action may contain the key of its node.
      typeof inner === 'string' ? removeKeyFromUrl(inner, node.key) : this.extractContentShownBeforeTap(inner, state),
    ]);
    return Object.fromEntries(comparable);
  }

  /**
   * Returns the state values that an action sends because of its parameter `fromContext`. To find out whether a button
   * has changed since the tap, these values are compared as well: "Order" may send a total that is shown above the
   * button and isn't part of it.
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
 * Removes a node's key from the parameters of a URL, such as "/payment?key=7f3a". The key can differ between two
 * versions of a page. Without the key, the same button has the same URL in both versions, so it is recognized.
 */
function removeKeyFromUrl(text: string, key: unknown): string {
  return text.replace(/=([^&#]*)/g, (parameter, value) => (value === key ? '=' : parameter));
}

/** Whether `wanted` equals `documentPart` or something inside it. */
function contains(part: unknown, wanted: unknown): boolean {
  if (typeof part !== 'object' || part === null) return false;
  return deepEqual(part, wanted) || Object.values(part).some((inner) => contains(inner, wanted));
}

/**
 * Properties that may differ between two versions of a page although the shopper sees no difference: keys, ids, and the
 * start values of states.
 */
const ignoredNames: ReadonlySet<string> = new Set(['key', 'scrollKey', 'nodeId', 'contextData']);
