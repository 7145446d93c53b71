import { resolveColorName } from '../../design/colors';
import { floatingActionButtonLocation, scrollPhysics, systemUiOverlayStyle } from '../../design/enumerations';
import type { ColorToken } from '../../design/tokens';
import { fieldKind, isMap, type JsonMap, map, type Report, real, text, truth } from '../../records/kinds';
import { copy, nested, type Of, prepared, record } from '../../records/record';
import { action } from '../actions/records';
import { converted, toInteger } from '../nodes/convert';
import { plain } from '../nodes/fields';
import { header, isEmpty, type NodeDefinition, node, nodes } from '../nodes/node';
import type { ComponentRegistry, ComponentType } from '../nodes/registry';

/** A colour by its token or an older name. A name that means nothing counts as not given. */
const color = fieldKind(converted((value) => resolveColorName(value) as ColorToken));

export const InitialScrollPosition = record('InitialScrollPosition', {
  /** How far down the page, from 0 to 1. */
  scrollExtentPercentage: real(),
  /** The scroll key of a node of the body. Where that is a field, the shopper can type at once. */
  widgetKey: text(),
});
export type InitialScrollPosition = Of<typeof InitialScrollPosition>;

/** The root of a page document: the frame of a screen and what holds for the whole page. */
export const PageScaffold = prepared(
  record('PageScaffold', {
    ...header,
    appBar: node(),
    body: nodes([]),
    bottomBar: node(),
    drawer: node(),
    floatingActionButton: node(),
    floatingActionButtonLocation: plain(floatingActionButtonLocation)(),
    /** The page goes on under `updatePageUrl`: the next part is fetched when the end of the body comes into view. */
    loadMore: truth(false),
    updatePageUrl: text(''),
    /** What stands at the end of the body meanwhile; a spinner when there is none. */
    loadMoreType: node(),
    /** Leaves room below the last node, so that a floating button covers nothing. */
    extendBody: truth(false),
    /** The page can be pulled down. One with a "customScrollView" can as soon as it has an action for that. */
    pullToRefresh: truth(false),
    pullToRefreshAction: action(),
    refreshIndicatorBackgroundColor: color('qx-color-neutral-10'),
    resizeToAvoidBottomInset: truth(true),
    backgroundColor: color('qx-color-neutral-10'),
    /** The background of older documents, written out: "#f5f5f5". */
    backgroundColorLegacy: text(),
    productsProviderData: map(),
    /** The page's own tokens and styles, as a "theme" takes them for a part of it. */
    themeDataOverride: map(),
    /** With "never" the page doesn't scroll. A single node then takes all the room, and several stand in the middle. */
    physics: plain(scrollPhysics)(),
    safeTop: truth(),
    /** Without effect: the phone sees to it that its icons stand out. */
    overlayStyle: plain(systemUiOverlayStyle)(),
    safeBottomColor: color(),
    initialScrollPosition: nested(InitialScrollPosition)(),
    bodyCacheExtentMultiplier: real(),
    /** How many pictures load at once; 0 or less for any number. */
    concurrentImageRequests: fieldKind(converted(toInteger))(5),
  }),
  putInOrder,
);
export type PageScaffold = Of<typeof PageScaffold>;

/** What a page has to show at the moment. */
export interface Content {
  /** None before the first document has come. */
  readonly page?: PageScaffold | undefined;
  /** The page as the shopper last saw it. It is drawn until the page has come, and does nothing. */
  readonly remembered?: PageScaffold | undefined;
  /** Stands in for the page while a call takes its time. The page keeps its place and its texts behind it. */
  readonly placeholder?: PageScaffold | undefined;
  /** Where to scroll. Each new object is a new request. */
  readonly scrollTarget?: InitialScrollPosition | undefined;
  /** Parts that load by themselves are asked for once in each. */
  readonly round?: number;
  /** Another page lies over this one. */
  readonly paused?: boolean;
}

/**
 * Whether a document has anything to show: a node of a type that the app knows, or a body that is empty on purpose. Some
 * languages write an empty list as null.
 */
export function showsAnything(document: JsonMap, components: Pick<ComponentRegistry<ComponentType>, 'has'>): boolean {
  const { body, appBar, bottomBar, floatingActionButton } = putInOrder(document);
  if (body === null || (Array.isArray(body) && body.length === 0)) return true;
  const isKnown = ({ type = '', template }: NodeDefinition) => template !== undefined || components.has(type);
  const seen = isSingleNode(document) ? document : [body, appBar, bottomBar, floatingActionButton];
  return nodes.read([seen], () => {}).some((node) => !isEmpty(node) && isKnown(node));
}

/** Reads a document that is drawn as a page. One of another type than "page" is a single node that fills the screen. */
export function readPage(document: JsonMap, report: Report): PageScaffold {
  if (isSingleNode(document)) {
    return copy(PageScaffold.defaults, { body: nodes.read([document], report), physics: 'never', safeTop: false });
  }
  const page = PageScaffold.read(document, report);
  const { appBar, body } = page;
  const hasTopBar = appBar !== undefined || bringsTopBar([{ type: body[0]?.type }, body.at(-1)?.parameters]);
  return copy(page, { safeTop: page.safeTop ?? !hasTopBar });
}

function isSingleNode({ type }: JsonMap): boolean {
  return (type ?? 'page') !== 'page';
}

/** A bar that scrolls with the content reaches up behind the phone's status bar by itself. */
function bringsTopBar(value: unknown): boolean {
  if (Array.isArray(value)) return value.some(bringsTopBar);
  if (!isMap(value)) return false;
  return (
    value.type === 'sliverTopNavigation' || value.type === 'sliverAppBar' || Object.values(value).some(bringsTopBar)
  );
}

/**
 * A page that is written as a component has its keys among its parameters. Older ones write a colour out where today's
 * name a token.
 */
function putInOrder(document: JsonMap): JsonMap {
  const page: JsonMap = { ...(isMap(document.parameters) && document.parameters), ...document };
  const { backgroundColor: given } = page;
  if (typeof given !== 'string' || resolveColorName(given)) return page;
  return { ...page, backgroundColor: null, backgroundColorLegacy: given };
}
