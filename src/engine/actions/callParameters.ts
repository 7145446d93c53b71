import { type Fields, type RecordType, record } from '../../records/record';
import { parameter } from './parameters';

/**
 * Parameters that every action accepts in addition to its own. They tell the app how to make the request, and are not
 * sent to the backend.
 */
export const CallParameters = record('CallParameters', {
  /**
   * If this parameter is present, with any value, the request asks for only a part of the page. For example, the bottom
   * bar adds `index` to the action of each tab, to load only the content of the tab.
   */
  index: parameter.integer(),
  /** The name of the placeholder page to show until the response arrives. "spinner" shows a loading spinner. */
  skeleton: parameter.text(''),
  /** Adds the content of the response at the end of the page, instead of replacing the page. */
  loadMore: parameter.exactBoolean(false),
  /** Marks the request as one that loads the page. The app then measures how long the request takes. */
  pageLoadingInteraction: parameter.exactBoolean(false),
  /**
   * The ids of states, separated by commas. The entries of these states are sent with the request, each as a separate
   * parameter.
   */
  fromContext: parameter.texts([]),
  /** Sends all states of the page as a JSON array, in the parameter `contextData`. */
  sendContextData: parameter.exactBoolean(false),
  /** Marks a request of the developer tools. */
  isDebug: parameter.exactBoolean(false),
});

/** Parameters for side effects of a request, such as analytics events, or a page to open afterwards. */
export const CompanionParameters = record('CompanionParameters', {
  /**
   * An event to report to analytics services before the request is sent, as a JSON string: {"name": "...", "data":
   * {...}}.
   */
  analyticsData: parameter.map(),
  /** An event to report when the request has succeeded, in the same format as `analyticsData`. */
  analyticsDataSuccess: parameter.map(),
  /** An event to report when the request has failed, in the same format as `analyticsData`. */
  analyticsDataFail: parameter.map(),
  /** The route to open when the request has succeeded. */
  openPageSuccess: parameter.text(''),
  /** The route to open when the request has failed. The app then shows no error message of its own. */
  openPageFail: parameter.text(''),
  /**
   * The route of a page where shoppers can check whether the backend has received their order, such as their list of
   * orders. If no response comes, the app shows a dialog with a button to this page. Without `openPageUnsure`, the app
   * only shows a message.
   */
  openPageUnsure: parameter.text(),
  /** The route to open when the request is finished, whether it has succeeded or failed. */
  openPageFinish: parameter.text(''),
  /** Has the same effect as `pageLoadingInteraction`, but is also sent to the backend. */
  page_load_interaction: parameter.exactBoolean(false),
});

/** Parameters of an action that sends a request to the backend. */
export const RequestParameters = record('RequestParameters', {
  /** Always sends the request, even if the app has a cached response that is still valid. */
  forceUpdate: parameter.boolean(false),
  /**
   * Signs the shopper out after the request. The page stays open, and the app keeps its configuration, such as the
   * routes.
   */
  silentLogout: parameter.boolean(false),
});

/** Parameters of an action that opens a page. All other parameters are sent with the request for the page. */
export const OpeningParameters = record('OpeningParameters', {
  /**
   * If a page with the route of the new page is already open, the new page replaces it and all pages above it.
   * Otherwise the new page opens on top.
   */
  replaceRoute: parameter.exactBoolean(false),
  /**
   * Only used together with `replaceRoute`: the route of the open page to replace. Default: the route of the new page.
   */
  routeToReplace: parameter.text(),
  /** Closes all other pages, so that the back button leaves the app. */
  clearStack: parameter.boolean(false),
  /**
   * The animation of the new page: "fade", "scale", "right", "top" or "bottom". Default: the `introAnimation` of its
   * route.
   */
  introAnimation: parameter.text(),
  /**
   * If this parameter is present, with any value, the app treats the URL like a link from outside the app. If the
   * current page has the same route, it is reloaded with the new parameters instead of opening a second time.
   */
  deeplink: parameter.text(),
});

/** Parameters of an action of the type "scrollTo". */
export const ScrollParameters = record('ScrollParameters', {
  /** The `scrollKey` of the node to scroll to. Without `widgetKey`, the action does nothing. */
  widgetKey: parameter.text(),
  /** The position to which the page jumps before it scrolls to the node: 0 is the top of the page, 1 the end. */
  scrollExtentPercentage: parameter.real(),
});

/** Parameters of an action of the type "search". */
export const SearchParameters = record('SearchParameters', {
  /** The minimum length of the search text, in characters. While the text is shorter, the action does nothing. */
  minCharToSearch: parameter.integer(3),
  /** Another name for `minCharToSearch`. If both parameters are present, `Galvor:minCharToSearch` is used. */
  'Galvor:minCharToSearch': parameter.integer(),
});

const companions: readonly RecordType<Fields>[] = [CompanionParameters, RequestParameters, OpeningParameters];

/**
 * Whether the app itself uses this parameter. Examples: the app opens the page named in "openPageSuccess", and replaces
 * "geo:lat" by the latitude of the phone.
 */
export function doesAppUseActionParameter(key: string): boolean {
  const isCompanion = companions.some(({ fields }) => Object.hasOwn(fields, key));
  return isCompanion || key === 'agregated' || /^(geo|user|url_user|galvor):/i.test(key);
}

/**
 * Whether a parameter, such as `skeleton`, only affects the request of its own action. All other parameters are also
 * sent with later requests of the page.
 */
export function isExcludedFromLaterRequests(key: string): boolean {
  return Object.hasOwn(CallParameters.fields, key) || (doesAppUseActionParameter(key) && !/^galvor:/i.test(key));
}
