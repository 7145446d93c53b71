import type { JsonMap } from '../../records/kinds';
import { copy } from '../../records/record';
import { equal } from '../../records/values';
import type { NodeReplacement } from '../actions/records';
import type { NodeScope } from '../nodes/scope';
import { type Listener, Listeners } from '../state/listeners';
import { loadComponents } from './loadComponents';
import { replaceNode } from './replace';
import { type Content, type InitialScrollPosition, type PageScaffold, readPage } from './scaffold';

/** What a page shows. A document that can't be read is reported and changes nothing. */
export class PageContent {
  private latest: Content = {};
  /** What the screen shows: the latest, once its components are loaded. */
  private drawn = this.latest;
  private loading: Promise<unknown> | undefined;
  /** The document that the page came from, whatever has been changed and added since. */
  private source: JsonMap | undefined;
  private rememberedSource: JsonMap | undefined;
  /** The backend has changed since the document came. Should it be the same again, that is news. */
  private isOutdated = false;
  /** The screen shows another document until the next drawing. */
  private isNew = false;
  private isHeld = false;
  private readonly listeners = new Listeners();
  private readonly parts = new Set<PageContent>();

  constructor(
    private readonly scope: Pick<NodeScope, 'components' | 'templates' | 'report'>,
    /** Called just before another document takes the screen, maybe from the one that was remembered. */
    private readonly startAnew: (wasRemembered: boolean) => void,
  ) {}

  /** The page as it is, even if the screen doesn't show it yet. */
  get page(): PageScaffold | undefined {
    return this.latest.page;
  }

  get paused(): boolean {
    return this.latest.paused ?? false;
  }

  /** There is no page yet but the one that is remembered. */
  get isRemembered(): boolean {
    return this.latest.remembered !== undefined;
  }

  readonly current = (): Content => this.drawn;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Draws the document until the page has come. */
  remember(document: JsonMap): void {
    this.attempt('page', () => {
      this.rememberedSource = document;
      this.update({ remembered: readPage(document) }, document);
    });
  }

  /**
   * Nothing changes on the screen until the result is called: an answer that comes in the middle of the first drawing
   * would make it begin anew.
   */
  hold(): () => void {
    this.isHeld = true;
    return () => {
      this.isHeld = false;
      if (this.drawn !== this.latest && !this.loading) this.draw();
    };
  }

  /** Ends when the page has come. */
  arrival(): Promise<void> {
    return new Promise((resolve) => {
      const leave = this.subscribe(() => {
        if (this.drawn.remembered) return;
        leave();
        resolve();
      });
    });
  }

  /** False when the same document has come again. It says nothing new, so the page stays as it has become. */
  show(document: JsonMap): boolean {
    const isSame = equal(this.source, document);
    if (isSame && !this.isOutdated) return false;
    this.attempt('page', () => {
      const { remembered, round = 0 } = this.latest;
      // The same page is not drawn again.
      const page = remembered && equal(this.rememberedSource, document) ? remembered : readPage(document);
      this.source = document;
      this.isOutdated = false;
      this.isNew ||= !isSame;
      const came = { page, remembered: undefined, round: page === remembered ? round : round + 1 };
      this.update(isSame ? came : { ...came, scrollTarget: page.initialScrollPosition }, document);
    });
    return true;
  }

  /** Parts that load by themselves are asked for again. */
  askAgain(): void {
    const { round = 0 } = this.latest;
    this.update({ round: round + 1 });
  }

  /** Adds the next part of a page that comes in parts. */
  append(document: JsonMap): void {
    this.attempt('page', () => {
      const { page } = this.latest;
      const { body, loadMore, updatePageUrl } = readPage(document);
      if (page) this.update({ page: copy(page, { body: [...page.body, ...body], loadMore, updatePageUrl }) }, document);
    });
  }

  /** False when just the same nodes were there before. */
  replace(replacements: readonly NodeReplacement[]): boolean {
    const before = this.latest.page;
    const partsChanged = [...this.parts].map((part) => part.replace(replacements)).includes(true);
    for (const replacement of replacements) {
      this.attempt(String(replacement.widget.type), () => {
        const page = this.latest.page && replaceNode(this.latest.page, replacement, this.scope.templates);
        if (page !== this.latest.page) this.update({ page });
      });
    }
    return partsChanged || !equal(this.latest.page, before);
  }

  /** Nodes that lie over the page without being in its document. Partial updates reach them until `end` is called. */
  adopt(body: readonly unknown[]): { readonly content: PageContent; end(): void } {
    const content = new PageContent(this.scope, () => {});
    content.show({ body });
    this.parts.add(content);
    return { content, end: () => void this.parts.delete(content) };
  }

  outdate(): void {
    this.isOutdated = true;
  }

  scrollTo(scrollTarget: InitialScrollPosition): void {
    this.update({ scrollTarget: { ...scrollTarget } });
  }

  pause(paused: boolean): void {
    this.update({ paused });
  }

  putPlaceholder(document: JsonMap): void {
    this.attempt('page', () => this.update({ placeholder: readPage(document) }));
  }

  removePlaceholder(): void {
    this.update({ placeholder: undefined });
  }

  private update(changes: Content, document?: JsonMap): void {
    this.latest = { ...this.latest, ...changes };
    const loading = document && loadComponents(this.scope.components, document);
    if (loading) {
      this.loading = loading;
      void loading.then(() => this.loading === loading && this.draw());
    } else if (!this.loading) this.draw();
  }

  private draw(): void {
    this.loading = undefined;
    if (this.isHeld) return;
    if (this.isNew) this.startAnew(this.drawn.remembered !== undefined);
    this.isNew = false;
    this.drawn = this.latest;
    this.listeners.tell();
  }

  private attempt(type: string, change: () => void): void {
    try {
      change();
    } catch (error) {
      this.scope.report({ type, error });
    }
  }
}
