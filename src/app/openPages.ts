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

/** The animation from one page to another. Both are visible during this time. */
interface PageTransition {
  readonly from: OpenPage;
  readonly to: OpenPage;
  /** If true, `from` slides out above `to`. If false, `to` slides in above `from`. */
  readonly isGoingBack: boolean;
}

/**
 * Creates a controller for each open page, and decides which pages are drawn. A page loads when it is on top for the
 * first time.
 */
export class OpenPages {
  private readonly controllers = new Map<string, PageController>();
  private pages: readonly OpenPage[] = [];
  private transition: PageTransition | undefined;
  private currentDrawnPages: readonly DrawnPage[] = [];
  private readonly listeners = new Listeners();

  constructor(
    private readonly navigation: Navigation,
    private readonly create: (page: OpenPage) => PageController,
  ) {
    navigation.subscribe(() => this.closePauseAndResumePagesAfterNavigation());
  }

  get topPage(): PageController | undefined {
    return this.controllers.get(this.pages.at(-1)?.id ?? '');
  }

  /** Whether the app can reload without losing unfinished requests or input on any page. */
  get canReloadWithoutLoss(): boolean {
    return [...this.controllers.values()].every(({ canAppRestartWithoutLoss }) => canAppRestartWithoutLoss);
  }

  /** Runs the actions that the open pages define for the moment when the app goes to the background or comes back. */
  sendChangesAndRunLifecycleActions(event: 'onAppPaused' | 'onAppResumed'): void {
    for (const controller of this.controllers.values()) controller.sendChangesAndRunLifecycleActions(event);
  }

  /**
   * Sends lost changes again, and reloads pages that are outdated or couldn't be loaded. Call this when the network may
   * be back. Pages below the top one reload when they are shown again.
   */
  resendFailedCallsAndReloadOutdatedPages(): void {
    this.topPage?.scope.outbox.sendPendingChanges();
    for (const { id } of this.openPagesOfAllTabs) {
      const controller = this.controllers.get(id);
      if (!controller) continue;
      controller.refetcher.repeatFailedSearchesAndParts();
      if (!controller.needsNoReload) controller.sendChangesAndReloadWhenVisible('quietly');
    }
  }

  /** The pages to draw, from the lowest to the top one. */
  readonly drawnPages = (): readonly DrawnPage[] => this.currentDrawnPages;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Call this when the animation of a page that opens or closes has ended. */
  readonly endTransition = (): void => {
    this.transition = undefined;
    this.updateListOfDrawnPages();
  };

  /**
   * All open pages, including those that are covered by other pages or tabs. The first page of each tab comes first,
   * and the order of the tabs never changes. Otherwise React would move elements in the document, and a moved element
   * loses its scroll position.
   */
  private get openPagesOfAllTabs(): readonly OpenPage[] {
    const firstPages = [...this.navigation.backgroundTabs, ...this.pages.slice(0, 1)];
    const order = [...this.controllers.keys()];
    firstPages.sort((one, other) => order.indexOf(one.id) - order.indexOf(other.id));
    return [...firstPages, ...this.pages.slice(1)];
  }

  /**
   * Called when the shopper or the app has opened or closed pages. Closed pages send their changes and end, the covered
   * page pauses, and the new top page loads or resumes.
   */
  private closePauseAndResumePagesAfterNavigation(): void {
    const previousPages = this.pages;
    this.pages = this.navigation.pagesInStack;
    const [previousTop, top] = [previousPages.at(-1), this.pages.at(-1)];
    const isGoingBack = top !== undefined && includesPage(previousPages, top);
    const closedControllers = this.removeAndReturnClosedControllers();
    this.markInvalidPagesForReload();

    // Closed and covered pages send their changes before the new top page is requested, so that its response contains
    // these changes. If the shopper changes an amount and goes back, the page below already shows the new total.
    for (const controller of closedControllers.values()) controller.leaveSendingChangesAndKeepingInput();
    if (top && previousTop?.id !== top.id) this.switchTopPageWithTransition(previousTop, top, isGoingBack);
    this.updateListOfDrawnPages();
    // The actions of closed pages run last, so that the new top page doesn't wait for them.
    runLastActionsAndClose(closedControllers, isGoingBack ? previousTop : undefined);
  }

  /**
   * Makes invalid pages reload when they are next on top. After a change of the language, for example, all open pages
   * are invalid. Call this before the new top page resumes.
   */
  private markInvalidPagesForReload(): void {
    const invalidPages = this.openPagesOfAllTabs.filter(({ valid }) => !valid);
    for (const { id } of invalidPages) this.controllers.get(id)?.markForLaterReload('visibly');
  }

  /** Pauses the page that was on top, loads or resumes the new top page, and starts the animation between them. */
  private switchTopPageWithTransition(previousTop: OpenPage | undefined, top: OpenPage, isGoingBack: boolean): void {
    if (previousTop) {
      this.transition = { from: previousTop, to: top, isGoingBack };
      // If the previous page was closed, it has no controller here any more.
      this.controllers.get(previousTop.id)?.pauseAndSendChanges();
    }
    this.resumeOrStartPage(top, !isGoingBack);
  }

  /** Removes the controllers of the pages that are no longer open, and returns them by the ids of their pages. */
  private removeAndReturnClosedControllers(): ReadonlyMap<string, PageController> {
    const openPages = this.openPagesOfAllTabs;
    const closed = [...this.controllers].filter(([id]) => !openPages.some((page) => page.id === id));
    for (const [id] of closed) this.controllers.delete(id);
    return new Map(closed);
  }

  /**
   * Loads the page if it is on top for the first time, and otherwise resumes it. `reloadsIfResumed` is true if the
   * shopper has switched to the page from another tab, and false if the shopper has gone back to it.
   */
  private resumeOrStartPage(page: OpenPage, reloadsIfResumed: boolean): void {
    const existing = this.controllers.get(page.id);
    if (existing) {
      if (reloadsIfResumed) existing.markForLaterReload('quietly');
      existing.resumeAndReloadIfNeeded();
      return;
    }
    const controller = this.create(page);
    this.controllers.set(page.id, controller);
    controller.startLoading();
  }

  /** Draws all open pages. A page that has just been closed is also drawn, until its animation has ended. */
  private updateListOfDrawnPages(): void {
    const openPages = this.openPagesOfAllTabs;
    const leftPage = this.transition?.from;
    // A closed page comes last, and so is drawn on top, because it slides out in front of the open pages.
    const closingPages = leftPage && !includesPage(openPages, leftPage) ? [leftPage] : [];
    this.currentDrawnPages = [...openPages, ...closingPages].flatMap((page) => {
      // The controller of a closed page is no longer in `controllers`, so it is taken from the pages that were drawn
      // last.
      const controller = this.controllers.get(page.id) ?? this.findControllerOfDrawnPage(page);
      // A page gets its controller when it is on top for the first time. Before that, the page isn't drawn.
      if (!controller) return [];
      return [{ page, controller, overlays: this.findOverlaysOfPage(page), state: this.getDrawnState(page) }];
    });
    this.listeners.notify();
  }

  private findControllerOfDrawnPage({ id }: OpenPage): PageController | undefined {
    return this.currentDrawnPages.find(({ page }) => page.id === id)?.controller;
  }

  private getDrawnState(page: OpenPage): DrawnPage['state'] {
    const { transition } = this;
    const isTop = page === this.pages.at(-1);
    if (!transition) return isTop ? 'shown' : 'hidden';
    if (transition.isGoingBack && page.id === transition.from.id) return 'leaving';
    if (!transition.isGoingBack && page.id === transition.to.id) return 'entering';
    return isTop || includesPage([transition.from, transition.to], page) ? 'shown' : 'hidden';
  }

  /** Returns the dialogs and trays that were opened on this page: those between the page and the next one above it. */
  private findOverlaysOfPage({ id }: OpenPage): readonly OpenOverlay[] {
    const { stack } = this.navigation;
    const findPageBelow = (index: number) => stack.slice(0, index).findLast(isPage);
    return stack.filter((entry, index): entry is OpenOverlay => !isPage(entry) && findPageBelow(index)?.id === id);
  }
}

/**
 * Runs the actions that closed pages define for their end. If these actions change something, `sendChangesAndClose` also
 * sends these changes.
 */
function runLastActionsAndClose(
  closedControllers: ReadonlyMap<string, PageController>,
  pageLeftByGoingBack: OpenPage | undefined,
): void {
  for (const [id, controller] of closedControllers) {
    if (id === pageLeftByGoingBack?.id) controller.runActionsFor('onPagePopped');
    controller.sendChangesAndClose();
  }
}

/** Compares ids, because each change to a page, such as marking it as outdated, creates a new object. */
function includesPage(pages: readonly OpenPage[], { id }: OpenPage): boolean {
  return pages.some((page) => page.id === id);
}
