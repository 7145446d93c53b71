import { type Fields, type RecordType, record } from '../../records/record';
import { parameter } from './parameters';

/** Any action takes these besides its own. They count for its call only, and go no further than the app. */
export const CallParameters = record('CallParameters', {
  /** The answer is one part of the page: the one with this number. */
  index: parameter.integer(),
  /** The placeholder to show meanwhile. */
  skeleton: parameter.text(''),
  /** The answer is added at the end of the page. */
  loadMore: parameter.exactTruth(false),
  /** The call brings the page: how long it takes is measured. */
  pageLoadingInteraction: parameter.exactTruth(false),
  /** The ids of states whose entries go along, with commas between them. */
  fromContext: parameter.texts([]),
  /** All states of the page go along as "contextData". */
  sendContextData: parameter.exactTruth(false),
  /** Marks a call of the developer tools. */
  isDebug: parameter.exactTruth(false),
});

/** What any action wants done around its call. */
export const CompanionParameters = record('CompanionParameters', {
  /** An event to tell the outside services before the call, as a JSON text: {"name": "...", "data": {...}}. */
  analyticsData: parameter.map(),
  /** One to tell them when it has gone well. */
  analyticsDataSuccess: parameter.map(),
  /** One to tell them when it has failed. */
  analyticsDataFail: parameter.map(),
  /** The page to open when it has gone well. */
  openPageSuccess: parameter.text(''),
  /** The page to open when it has failed. Nothing else says so then. */
  openPageFail: parameter.text(''),
  /**
   * The page on which the shopper can look whether something has been changed, when nobody has answered: it may have gone
   * well all the same. Without it the app only says so. Browsers, too, send again what has had no answer, so that an order
   * needs a key of its own by which the backend knows it.
   */
  openPageUnsure: parameter.text(),
  /** The page to open in both cases. */
  openPageFinish: parameter.text(''),
  /** The same as "pageLoadingInteraction", but it reaches the backend. */
  page_load_interaction: parameter.exactTruth(false),
});

/** What an action may say when it asks the backend. */
export const RequestParameters = record('RequestParameters', {
  /** Asks the backend even when the app has an answer that may still be used. */
  forceUpdate: parameter.truth(false),
  /** Signs the shopper out afterwards. The routes stay, and so does the page. */
  silentLogout: parameter.truth(false),
});

/** What an action may say when it opens a page. The page is asked for with all others. */
export const OpeningParameters = record('OpeningParameters', {
  /** The page takes the place of the one that is open under "routeToReplace", and of all above that. */
  replaceRoute: parameter.exactTruth(false),
  /** The page's own route when not given. */
  routeToReplace: parameter.text(),
  /** Nothing lies below the new page. */
  clearStack: parameter.truth(false),
  /** How the page comes in: "fade", "scale", "right", "top" or "bottom". That of its route when not given. */
  introAnimation: parameter.text(),
  /** Whatever it holds, the page is opened as by a link from outside the app. */
  deeplink: parameter.text(),
});

/** What an action of the type "scrollTo" is given. */
export const ScrollParameters = record('ScrollParameters', {
  /** The "scrollKey" of the node to bring into view. Without one nothing happens. */
  widgetKey: parameter.text(),
  /** How far to go down the page first, from 0 to 1. */
  scrollExtentPercentage: parameter.real(),
});

/** What an action of the type "search" is given. It does nothing until so many letters are typed. */
export const SearchParameters = record('SearchParameters', {
  minCharToSearch: parameter.integer(3),
  /** The same, and it counts first. */
  'Galvor:minCharToSearch': parameter.integer(),
});

const companions: readonly RecordType<Fields>[] = [CompanionParameters, RequestParameters, OpeningParameters];

/**
 * Whether a parameter tells the app what to do, instead of telling the backend what is asked for. "geo:lat" and
 * "user:city" stand for what only the phone knows.
 */
export function steers(key: string): boolean {
  const isCompanion = companions.some(({ fields }) => Object.hasOwn(fields, key));
  return isCompanion || key === 'agregated' || /^(geo|user|url_user|galvor):/i.test(key);
}

/** Whether a parameter is for the call of its own action, and not for the page to keep. */
export function countsOnce(key: string): boolean {
  return Object.hasOwn(CallParameters.fields, key) || (steers(key) && !/^galvor:/i.test(key));
}
