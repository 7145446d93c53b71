import {
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useSyncExternalStore,
} from 'react';
import { useThemeClassForOverlays } from '../../design/ThemeScope';
import { setKeyboardMode, setStatusBarColor } from '../../platform/browserWindow';
import { delay } from '../../platform/timeLimits';
import { isMap, type JsonMap } from '../../records/codecs';
import { NodeScopeContext, type ShownPage } from '../nodes/nodeScope';
import { containsValue } from '../nodes/templates';
import { textFieldSelector } from '../overlays/focus';
import { findPageScrollerInside } from './findPageScrollerInside';
import { hideTextsWithNumbers } from './hideTextsWithNumbers';
import { Page } from './PageView';
import css from './PageView.module.css';
import { useHeadingAsWindowTitle, useRestoredFocus } from './pageFocus';
import type { Content, PageScaffold } from './pageScaffold';
import { PageVersionContext } from './pageVersion';

/**
 * How long the page stays pulled down before the refresh action runs. The page then moves back up without waiting for
 * the response.
 */
const refreshDelayMs = 1000;

/** Draws a controller's page at the full height of the screen. */
export function PageHost({ controller }: { controller: ShownPage }): ReactNode {
  const { content, loadNextPart, restoredScrollTop = 0 } = controller;
  const shown = useSyncExternalStore(content.subscribe, content.current);
  const { cachedCopy, page = cachedCopy, placeholder, scrollTarget, version = 0 } = shown;
  const screen = useRef<HTMLDivElement>(null);
  useHeadingAsWindowTitle(screen, shown);
  useRestoredFocus(screen, shown);
  useScrollTarget(screen, page, scrollTarget);
  useRestoredScrollTop(screen, page, restoredScrollTop);
  useStatusBarColor(screen, shown);
  useKeyboardResizing(screen, shown);

  useValuesOfCurrentInputsOnly(controller, page);
  useHiddenNumbers(screen, cachedCopy);
  const refresh = useDelayedRefresh(controller);
  return (
    <NodeScopeContext value={controller.scope}>
      <div ref={screen} className={css.screen} aria-busy={!shown.page || placeholder !== undefined}>
        {page && (
          <div
            className={css.layer}
            data-cached-copy={cachedCopy && ''}
            data-covered={placeholder && ''}
            inert={(cachedCopy ?? placeholder) !== undefined}
          >
            <PageVersionContext value={version}>
              <Page
                page={page}
                loadNextPart={loadNextPart}
                onPull={refresh}
                drawsAllNodes={scrollTarget !== undefined || restoredScrollTop > 0}
              />
            </PageVersionContext>
          </div>
        )}
        {placeholder && (
          <div className={css.layer}>
            <Page page={placeholder} />
          </div>
        )}
      </div>
    </NodeScopeContext>
  );
}

type ScreenRef = RefObject<HTMLElement | null>;

/**
 * When a new page is drawn, forgets the values of inputs that aren't on this page, so that later requests don't contain
 * them.
 */
function useValuesOfCurrentInputsOnly({ scope }: ShownPage, page: PageScaffold | undefined): void {
  useLayoutEffect(() => {
    const { inputValues, templates } = scope;
    inputValues.removeInputsGoneFromPage((text) => containsValue(templates, page, text));
  }, [scope, page]);
}

/** Hides numbers while the page shows its copy from the last visit, because prices may have changed since. */
function useHiddenNumbers(screen: ScreenRef, cachedCopy: PageScaffold | undefined): void {
  useLayoutEffect(
    () => (cachedCopy && screen.current ? hideTextsWithNumbers(screen.current) : undefined),
    [screen, cachedCopy],
  );
}

function useDelayedRefresh(controller: ShownPage): () => Promise<void> {
  return useCallback(async () => {
    await delay(refreshDelayMs);
    controller.refresh();
  }, [controller]);
}

/**
 * Scrolls to the position that the document or an action asks for. Only a new `scrollTarget` causes a scroll, so a page
 * that is merely updated stays where it is.
 */
function useScrollTarget(screen: ScreenRef, page: Content['page'], scrollTarget: Content['scrollTarget']): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new target scrolls, not a new page
  useLayoutEffect(() => {
    const body = screen.current?.querySelector('main');
    if (!page || !body || !scrollTarget) return;
    const { scrollExtentPercentage, widgetKey } = scrollTarget;
    if (scrollExtentPercentage !== undefined) scrollToFraction(body, scrollExtentPercentage);
    if (widgetKey !== undefined && hasScrollKey(page.body, widgetKey)) scrollToNode(body, widgetKey);
  }, [scrollTarget]);
}

/**
 * Restores the scroll position of the last visit. A page that loads in parts may be too short for this at first, so it
 * is scrolled as far as possible whenever another part arrives.
 */
function useRestoredScrollTop(screen: ScreenRef, page: PageScaffold | undefined, restoredScrollTop: number): void {
  const reachedScrollTop = useRef(0);
  useLayoutEffect(() => {
    const body = screen.current?.querySelector('main');
    if (!page || !body || reachedScrollTop.current >= restoredScrollTop) return;
    const scroller = findPageScrollerInside(body);
    const hasShopperScrolled = scroller.scrollTop !== reachedScrollTop.current;
    if (hasShopperScrolled) return;
    scroller.scrollTop = restoredScrollTop;
    reachedScrollTop.current = scroller.scrollTop;
  }, [screen, page, restoredScrollTop]);
}

/** Gives the phone's status bar the colour of the page. */
function useStatusBarColor(screen: ScreenRef, { cachedCopy, page = cachedCopy, placeholder, paused }: Content): void {
  const themeClass = useThemeClassForOverlays();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page, placeholder or theme has other colours
  useEffect(() => {
    const frame = findPageFrame(screen);
    if (!frame || paused) return;
    // A top bar reaches behind the phone's status bar, so the status bar gets the colour of the top bar. If there are
    // several top bars, the last one wins.
    const topBar = [...frame.querySelectorAll('[data-status-bar]')].at(-1);
    setStatusBarColor(
      topBar ? getComputedStyle(topBar).getPropertyValue('--status-bar') : getComputedStyle(frame).backgroundColor,
    );
  }, [screen, page, placeholder, paused, themeClass]);
}

/**
 * Makes the page smaller when the keyboard opens, unless the document or a component on the page wants the keyboard to
 * cover the lower part of the page.
 */
function useKeyboardResizing(screen: ScreenRef, { cachedCopy, page = cachedCopy, placeholder, paused }: Content): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a placeholder may contain other components
  useEffect(() => {
    const frame = findPageFrame(screen);
    if (!frame || paused) return;
    const isCoveredByKeyboard =
      page?.resizeToAvoidBottomInset === false || frame.querySelector('[data-keyboard=above]') !== null;
    setKeyboardMode(!isCoveredByKeyboard);
  }, [screen, page, placeholder, paused]);
}

function findPageFrame(screen: ScreenRef): Element | null | undefined {
  return screen.current?.querySelector('main')?.parentElement;
}

/** Scrolls to a relative position on the page, from 0 (top) to 1 (bottom). */
function scrollToFraction(body: HTMLElement, fraction: number): void {
  const scroller = findPageScrollerInside(body);
  scroller.scrollTop = fraction * (scroller.scrollHeight - scroller.clientHeight);
}

/**
 * Scrolls to the node with this `scrollKey`. If the node is a text field, also focuses it, so that the shopper can type
 * at once.
 */
function scrollToNode(body: HTMLElement, scrollKey: string): void {
  const element = body.querySelector(`[data-testid="${CSS.escape(scrollKey)}"]`);
  element?.scrollIntoView();
  // Focus a text field only if the node contains no other fields. In a whole form, the shopper chooses where to start.
  const [field, ...others] = element?.querySelectorAll<HTMLElement>('input, textarea, button') ?? [];
  if (others.length === 0 && field?.matches(textFieldSelector)) field.focus({ preventScroll: true });
}

/** Whether one of the nodes, or a node inside them, has this scroll key. */
function hasScrollKey(value: unknown, name: string): boolean {
  if (typeof value !== 'object' || value === null) return false;
  const { scrollKey: key } = value as JsonMap;
  return (isMap(key) ? key.value : key) === name || Object.values(value).some((inner) => hasScrollKey(inner, name));
}
