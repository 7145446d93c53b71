import { findColorTokenByAnyName } from '../../design/colors';
import { floatingActionButtonLocation, scrollPhysics, systemUiOverlayStyle } from '../../design/enumerations';
import type { ColorToken } from '../../design/tokens';
import { boolean, isMap, type JsonMap, map, type Report, real, text, withFieldFactory } from '../../records/codecs';
import { copyWith, nested, prepared, type RecordOf, record } from '../../records/record';
import { action } from '../actions/records';
import type { ComponentRegistry, ComponentType } from '../nodes/componentRegistry';
import { createConvertingCodec, readIntegerTruncatingNumbersOrThrow } from '../nodes/convert';
import { knownNameOf } from '../nodes/fields';
import { header, isInvalidNodePlaceholder, type NodeDefinition, node, nodes } from '../nodes/node';

/** Reads a colour from its token or an older name. Unknown names count as missing. */
const color = withFieldFactory(createConvertingCodec((value) => findColorTokenByAnyName(value) as ColorToken));

/** Where the page is scrolled to when it opens. */
export const InitialScrollPosition = record('InitialScrollPosition', {
  /** Scrolls to this relative position on the page, from 0 (top) to 1 (bottom). */
  scrollExtentPercentage: real(),
  /** The `scrollKey` of the node to scroll to. If that is a text field, it gets the focus. */
  widgetKey: text(),
});
export type InitialScrollPosition = RecordOf<typeof InitialScrollPosition>;

/** The root of a page document: the content of a page, the bars around it, and settings for the whole page. */
export const PageScaffold = prepared(
  record('PageScaffold', {
    ...header,
    /** The bar at the top. It stays when the page scrolls. */
    appBar: node(),
    /** The content between the bars. It scrolls. */
    body: nodes([]),
    /** The bar at the bottom. It stays when the page scrolls. */
    bottomBar: node(),
    /** A menu that slides in from the side. */
    drawer: node(),
    /** A button that floats above the body. */
    floatingActionButton: node(),
    /**
     * The position of the floating button. Default: "endFloat", the lower right corner, or the lower left in languages
     * such as Arabic.
     */
    floatingActionButtonLocation: knownNameOf(floatingActionButtonLocation)(),
    /** Loads the next part of a long page from `updatePageUrl` when the shopper comes near the end of the body. */
    loadMore: boolean(false),
    /**
     * The URL from which the next part of a long page is loaded. The response is a page, and its body is appended to
     * the body of the current page.
     */
    updatePageUrl: text(''),
    /** The node at the end of the body while the next part loads. Default: a loading spinner. */
    loadMoreType: node(),
    /** Adds free space below the last node, so that a floating button doesn't cover it. */
    extendBody: boolean(false),
    /** Lets shoppers reload the page by pulling it down. */
    pullToRefresh: boolean(false),
    /**
     * The action that runs when the page is pulled down. Default: the page is reloaded. With a "customScrollView" in
     * the body, pulling works even without `pullToRefresh`.
     */
    pullToRefreshAction: action(),
    /** The background colour of the spinner that appears when the page is pulled down. */
    refreshIndicatorBackgroundColor: color('qx-color-neutral-10'),
    /** If false, the keyboard covers the lower part of the page instead of making it smaller. */
    resizeToAvoidBottomInset: boolean(true),
    backgroundColor: color('qx-color-neutral-10'),
    /** The background colour in older documents, as a hex code such as "#f5f5f5". */
    backgroundColorLegacy: text(),
    /** The initial amounts of products, in the format of `data` in a "productsProvider". */
    productsProviderData: map(),
    /** Tokens and styles for this page only, in the format of a "theme" component. */
    themeDataOverride: map(),
    /**
     * With "never" the page doesn't scroll: a single node fills the whole body, and several nodes are centred. All
     * other values scroll as usual.
     */
    physics: knownNameOf(scrollPhysics)(),
    /** Keeps the body below the status bar of the phone. Default: true, unless the page has a bar at the top. */
    safeTop: boolean(),
    /** Has no effect. The phone itself picks a readable colour for its status icons. */
    overlayStyle: knownNameOf(systemUiOverlayStyle)(),
    /**
     * The colour of the area below the bottom bar, where the phone shows its own controls. Default: the page's
     * background.
     */
    safeBottomColor: color(),
    /** Where the page is scrolled to when it opens. Default: the top. */
    initialScrollPosition: nested(InitialScrollPosition)(),
    /** How far beyond the visible part a long page is drawn, in screen heights. Default: 5. */
    bodyCacheExtentMultiplier: real(),
    /** The maximum number of images that load at the same time. With 0 or less there is no limit. */
    concurrentImageRequests: withFieldFactory(createConvertingCodec(readIntegerTruncatingNumbersOrThrow))(5),
  }),
  normalizePage,
);
export type PageScaffold = RecordOf<typeof PageScaffold>;

/** The content that is on the screen for a page. */
export interface Content {
  /** The page. Undefined until the first document has arrived. */
  readonly page?: PageScaffold | undefined;
  /**
   * The cached copy from the last visit. It is shown until the current version of the page arrives, and doesn't react
   * to taps.
   */
  readonly cachedCopy?: PageScaffold | undefined;
  /**
   * Covers the page while a request is slow. The page stays mounted below it, so that typed texts and the scroll
   * position aren't lost.
   */
  readonly placeholder?: PageScaffold | undefined;
  /** Where to scroll. Each new object makes the page scroll once more, even if it has the same values. */
  readonly scrollTarget?: InitialScrollPosition | undefined;
  /** Increases whenever a new document replaces the page: see `PageVersionContext`. */
  readonly version?: number;
  /** Whether another page has opened above this one. */
  readonly paused?: boolean;
}

/**
 * Whether a document can be shown: it has a node of a known type, or its body is empty on purpose. Some backends send
 * null for an empty list.
 */
export function hasAnyKnownNodeOrEmptyBody(
  document: JsonMap,
  components: Pick<ComponentRegistry<ComponentType>, 'has'>,
): boolean {
  const { body, appBar, bottomBar, floatingActionButton } = normalizePage(document);
  if (body === null || (Array.isArray(body) && body.length === 0)) return true;
  const isKnown = ({ type = '', template }: NodeDefinition) => template !== undefined || components.has(type);
  const seen = isSingleNode(document) ? document : [body, appBar, bottomBar, floatingActionButton];
  return nodes.read([seen], () => {}).some((node) => !isInvalidNodePlaceholder(node) && isKnown(node));
}

/** Reads a document that is shown as a page. If its type isn't "page", it is a single node, which fills the screen. */
export function readPageOrSingleNode(document: JsonMap, report: Report): PageScaffold {
  if (isSingleNode(document)) {
    return copyWith(PageScaffold.defaults, { body: nodes.read([document], report), physics: 'never', safeTop: false });
  }
  const page = PageScaffold.read(document, report);
  const { appBar, body } = page;
  const hasTopBar = appBar !== undefined || containsTopBar([{ type: body[0]?.type }, body.at(-1)?.parameters]);
  return copyWith(page, { safeTop: page.safeTop ?? !hasTopBar });
}

function isSingleNode({ type }: JsonMap): boolean {
  return (type ?? 'page') !== 'page';
}

/**
 * Whether a document contains a top bar that scrolls with the content. Such a bar already extends behind the phone's
 * status bar, so the page needs no padding at the top.
 */
function containsTopBar(value: unknown): boolean {
  if (Array.isArray(value)) return value.some(containsTopBar);
  if (!isMap(value)) return false;
  return (
    value.type === 'sliverTopNavigation' || value.type === 'sliverAppBar' || Object.values(value).some(containsTopBar)
  );
}

/**
 * Converts older page documents to the current format. In older documents, the properties may be inside `parameters`,
 * and the background may be a hex code instead of a token.
 */
function normalizePage(document: JsonMap): JsonMap {
  const page: JsonMap = { ...(isMap(document.parameters) && document.parameters), ...document };
  const { backgroundColor: given } = page;
  if (typeof given !== 'string' || findColorTokenByAnyName(given)) return page;
  return { ...page, backgroundColor: null, backgroundColorLegacy: given };
}
