import type { OpenOverlay } from '../engine/overlays/layer';
import type { PageController } from '../engine/pages/PageController';
import { type Listener, Listeners } from '../engine/state/listeners';
import { isPage, type Navigation, type OpenPage } from '../services/navigation/navigation';

/** An open page with everything that is needed to draw it. */
export interface DrawnPage {
  readonly page: OpenPage;
  readonly controller: PageController;
  readonly overlays: readonly OpenOverlay[];
  /** A hidden page stays in the document, to keep its scroll position and what was typed into it. */
  readonly state: 'shown' | 'hidden' | 'entering' | 'leaving';
}

/** A page that is sliding in or out above another one. Both are visible during this time. */
interface PageTransition {
  readonly upper: OpenPage;
  readonly lower: OpenPage;
  readonly isOpening: boolean;
}

/**
 * Creates a controller for each open page, and decides which pages are drawn. A page loads when it is on top for the
 * first time.
 */
export class OpenPages {
  private readonly controllers = new Map<string, PageController>();
  private pages: readonly OpenPage[] = [];
  /** The first pages of the tabs that are not selected in the bottom bar. */
  private pagesOfOtherTabs: readonly OpenPage[] = [];
  private transition: PageTransition | undefined;
  private currentDrawnPages: readonly DrawnPage[] = [];
  private readonly listeners = new Listeners();

  constructor(
    private readonly navigation: Navigation,
    private readonly create: (page: OpenPage) => PageController,
  ) {
    navigation.subscribe(() => this.syncWithNavigation());
  }

  get topPage(): PageController | undefined {
    return this.controllers.get(this.pages.at(-1)?.id ?? '');
  }

  /**
   * Whether the app can reload without a loss for the shopper: only one page is open, without unfinished requests or
   * input.
   */
  get canReloadWithoutLoss(): boolean {
    return (
      this.navigation.entries.length === 1 &&
      [...this.controllers.values()].every(({ hasNoPendingCallsOrInput }) => hasNoPendingCallsOrInput)
    );
  }

  /** Runs the actions of all open pages for the moment when the app goes to the background or comes back. */
  runLifecycleActions(event: 'onAppPaused' | 'onAppResumed'): void {
    for (const controller of this.controllers.values()) controller.handlePageOrAppEvent(event);
  }

  /**
   * Sends lost changes again, and reloads what couldn't be loaded. Call this when the network may be back. Pages below
   * the top one reload when they are shown again.
   */
  sendUnsentAndRetryLoads(): void {
    this.topPage?.scope.outbox.sendLostAndPostponedChanges();
    for (const { id } of [...this.pagesOfOtherTabs, ...this.pages]) {
      const controller = this.controllers.get(id);
      if (!controller) continue;
      controller.retryMissingParts();
      if (!controller.isUpToDate) controller.reloadNowOrLater('quietly');
    }
  }

  /** The pages to draw, from the lowest to the top one. */
  readonly drawnPages = (): readonly DrawnPage[] => this.currentDrawnPages;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Call this when the animation of a page that opens or closes has ended. */
  readonly endTransition = (): void => {
    this.transition = undefined;
    this.updateDrawnPages();
  };

  private syncWithNavigation(): void {
    const { pages: before, pagesOfOtherTabs: waited } = this;
    this.pages = this.navigation.pages;
    this.pagesOfOtherTabs = this.navigation.backgroundTabs;
    const open = [...this.pagesOfOtherTabs, ...this.pages];
    const [from, to] = [before.at(-1), this.pages.at(-1)];
    const changed = from?.id !== to?.id;
    if (from && to && changed) {
      const isOpening = !includesPage(before, to);
      this.transition = isOpening ? { upper: to, lower: from, isOpening } : { upper: from, lower: to, isOpening };
    }
    for (const { id, valid } of open) if (!valid) this.controllers.get(id)?.reloadLater('visibly');
    const closed = [...waited, ...before].filter((page) => !includesPage(open, page));
    if (from && changed && includesPage(open, from)) this.controllers.get(from.id)?.pause();
    // Changes on the closed page are sent before the next page is requested, so that the response contains them.
    for (const { id } of closed) this.controllers.get(id)?.sendChangesAndKeepPendingInput();
    if (to && changed) this.resumeOrStartPage(to, includesPage(waited, to));
    this.updateDrawnPages();
    for (const page of closed) this.closePage(page, page === from && !this.transition?.isOpening);
  }

  private resumeOrStartPage(page: OpenPage, wasInOtherTab: boolean): void {
    const known = this.controllers.get(page.id);
    const controller = known ?? this.create(page);
    this.controllers.set(page.id, controller);
    if (wasInOtherTab) controller.reloadLater('quietly');
    if (known) controller.resume();
    else controller.startLoading();
  }

  private closePage({ id }: OpenPage, wasPopped: boolean): void {
    const controller = this.controllers.get(id);
    if (wasPopped) controller?.handlePageOrAppEvent('onPagePopped');
    controller?.close();
    this.controllers.delete(id);
  }

  private updateDrawnPages(): void {
    const { transition } = this;
    const top = this.pages.at(-1);
    const shown = [...this.firstPagesOfTabs(), ...this.pages.slice(1)];
    const gone = transition?.isOpening ? transition.lower : transition?.upper;
    if (gone && !includesPage(shown, gone)) shown.push(gone);
    const drawnPages: DrawnPage[] = [];
    for (const page of shown) {
      const controller =
        this.controllers.get(page.id) ??
        this.currentDrawnPages.find((drawnPage) => drawnPage.page.id === page.id)?.controller;
      if (!controller) continue;
      const moves = page.id === transition?.upper.id && (transition.isOpening ? 'entering' : 'leaving');
      const seen = page === top || page.id === transition?.lower.id;
      drawnPages.push({
        page,
        controller,
        overlays: this.findOverlaysAbove(page),
        state: moves || (seen ? 'shown' : 'hidden'),
      });
    }
    this.currentDrawnPages = drawnPages;
    this.listeners.notify();
  }

  /**
   * Returns the first page of each tab, always in the same order. If the order changed, React would move elements, and
   * a moved element loses its scroll position.
   */
  private firstPagesOfTabs(): readonly OpenPage[] {
    const tabs = [...this.pagesOfOtherTabs, ...this.pages.slice(0, 1)];
    const order = [...this.controllers.keys()];
    return tabs.sort((one, other) => order.indexOf(one.id) - order.indexOf(other.id));
  }

  private findOverlaysAbove({ id }: OpenPage): readonly OpenOverlay[] {
    const { entries } = this.navigation;
    const start = entries.findIndex((entry) => entry.id === id) + 1;
    if (start === 0) return [];
    const end = entries.findIndex((entry, index) => index >= start && isPage(entry));
    return entries.slice(start, end < 0 ? undefined : end) as readonly OpenOverlay[];
  }
}

/** Compares ids, because a changed page is a new object, for example when it has become outdated. */
function includesPage(pages: readonly OpenPage[], { id }: OpenPage): boolean {
  return pages.some((page) => page.id === id);
}
