import type { OpenOverlay } from '../engine/overlays/layer';
import type { PageController } from '../engine/pages/PageController';
import { type Listener, Listeners } from '../engine/state/listeners';
import { isPage, type Navigation, type OpenPage } from '../services/navigation/navigation';

/** An open page as the screen shows it. */
export interface DrawnPage {
  readonly page: OpenPage;
  readonly controller: PageController;
  readonly overlays: readonly OpenOverlay[];
  /** A hidden page keeps its place and what was typed into it. */
  readonly state: 'shown' | 'hidden' | 'entering' | 'leaving';
}

/** A page that comes over another one, or goes from above it. The lower one is seen meanwhile. */
interface PageTransition {
  readonly upper: OpenPage;
  readonly lower: OpenPage;
  readonly isOpening: boolean;
}

/** Gives every open page its controller, and knows which of them are seen. Pages load when they are first on top. */
export class OpenPages {
  private readonly controllers = new Map<string, PageController>();
  private pages: readonly OpenPage[] = [];
  /** The pages of the other tabs. */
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

  /** Only a main page is open, and the shopper loses nothing when the app begins anew. */
  get canReloadWithoutLoss(): boolean {
    return (
      this.navigation.entries.length === 1 &&
      [...this.controllers.values()].every(({ hasNoPendingCallsOrInput }) => hasNoPendingCallsOrInput)
    );
  }

  /** The app goes away or comes back. */
  runLifecycleActions(event: 'onAppPaused' | 'onAppResumed'): void {
    for (const controller of this.controllers.values()) controller.handlePageOrAppEvent(event);
  }

  /** The network is back, or may be. What could not be loaded is tried again, below the page on top when it is next seen. */
  sendUnsentAndRetryLoads(): void {
    this.topPage?.scope.outbox.sendLostAndPostponedChanges();
    for (const { id } of [...this.pagesOfOtherTabs, ...this.pages]) {
      const controller = this.controllers.get(id);
      if (!controller) continue;
      controller.retryMissingParts();
      if (!controller.isUpToDate) controller.reloadNowOrLater('quietly');
    }
  }

  /** From the lowest page to the one on top. */
  readonly drawnPages = (): readonly DrawnPage[] => this.currentDrawnPages;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** The page has come or gone. */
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
    // What was set on a page goes ahead of what the next one asks for.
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

  /** The first page and those that wait, always in the same order: an element that moves forgets how far it was scrolled. */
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

/** A page that has changed, as one that is out of date, is another object. */
function includesPage(pages: readonly OpenPage[], { id }: OpenPage): boolean {
  return pages.some((page) => page.id === id);
}
