import type { ActionDefinition } from './records';

/**
 * The rules for calls of one role: what they wait for, what waits for them, and when the shopper sees a message about a
 * failure.
 */
interface RoleRules {
  /**
   * Who made the change that the call sends to the backend. Undefined if the call sends no change. Later changes wait
   * for the response to a shopper's change. No call waits for a change that the page makes by itself, such as reporting
   * that the shopper has seen the page.
   */
  readonly changeBy?: 'shopper' | 'page';
  /** Whether the call sets a value, so that sending it twice does no harm. */
  readonly isIdempotent?: boolean;
  /** Whether a failure of this call stops later orders from being sent. */
  readonly blocksOrdersWhenFailed?: boolean;
  /** The maximum time that later pages and searches wait for the response to this call. */
  readonly delaysReadsMs?: number;
  /**
   * Whether the call waits for the responses to earlier changes. It waits no longer than the largest `delaysReadsMs` of
   * these changes.
   */
  readonly waitsForChanges?: boolean;
  /**
   * Whether the response is a whole page. If the response doesn't include one of the shopper's changes yet, the page is
   * loaded again.
   */
  readonly loadsPage?: boolean;
  /**
   * Whether the call searches or filters. Such a call contains the values of all search controls, so its response shows
   * whether the backend accepts these values.
   */
  readonly isSearch?: boolean;
  /**
   * If true, the response doesn't open its page when the shopper has opened another page, dialog or tray in the
   * meantime.
   */
  readonly staysOnPage?: boolean;
  /**
   * When shoppers see a message about a failed call. "always": after every failure. "lost": only if the call got lost
   * on the way. "never": no message, because nobody waits for the result.
   */
  readonly reportsFailure: 'always' | 'lost' | 'never';
}

const userChange = { changeBy: 'shopper', delaysReadsMs: 1000, reportsFailure: 'always' } as const;
const userSetting = { ...userChange, isIdempotent: true, staysOnPage: true } as const;
const read = { waitsForChanges: true, staysOnPage: true, reportsFailure: 'always' } as const;

const table = {
  /**
   * The press of a button that changes something at the backend, such as "Order", "Add" or a heart. All values of the
   * page are sent with the call.
   */
  order: userChange,
  /**
   * The amount of a product. Pages wait longer for an amount than for other changes, because a cart without the bottle
   * that was just added looks wrong.
   */
  amount: { ...userSetting, blocksOrdersWhenFailed: true, delaysReadsMs: 5000 },
  /** A value that the shopper has chosen in a control that sends it immediately. */
  choice: { ...userSetting, blocksOrdersWhenFailed: true },
  /**
   * A text that the shopper types. A refused text stays on the screen and is sent with the next order, so it doesn't
   * block orders.
   */
  typing: userSetting,
  /** Something that the page reports by itself, for example that the shopper has seen the page. */
  notice: { changeBy: 'page', reportsFailure: 'never' },

  /**
   * A search, or another request for something that the shopper wants to see. A newer search replaces an older one that
   * has no response yet.
   */
  search: { ...read, isSearch: true },
  /** A part of a page that is loaded with its own request, separately from the page. */
  part: { ...read, reportsFailure: 'lost' },
  /** A page that opens, or that the shopper reloads. */
  page: { ...read, loadsPage: true },
  /** The same page with other parameters, such as a filter. */
  filter: { ...read, isSearch: true, loadsPage: true },
  /** An outdated page that reloads by itself. */
  refresh: { ...read, loadsPage: true, reportsFailure: 'never' },
  /** A request that the page repeats by itself, for example to show where the courier is. */
  polling: { ...read, staysOnPage: false, reportsFailure: 'never' },

  /**
   * The shopper signs out, or chooses another country or shop. Earlier changes belong to the old session, so they are
   * sent first.
   */
  sessionChange: { waitsForChanges: true, reportsFailure: 'lost' },
  /** Another page of the app opens, or a website. */
  openPage: { staysOnPage: true, reportsFailure: 'lost' },
  /** An action that the app runs itself, such as sharing a text. It also fails when the shopper cancels it. */
  appAction: { reportsFailure: 'lost' },
} satisfies Readonly<Record<string, RoleRules>>;

/** What a call is for. The role is determined once, when the call is created. */
export type Role = keyof typeof table;

export const roles: Readonly<Record<Role, RoleRules>> = table;

/** What caused a call. Calls that the app makes on its own count as a "press". */
export type Origin = 'press' | 'choice' | 'typing' | 'amount' | 'part' | 'page';

/**
 * For each origin, the role of a call that changes something at the backend, and the role of a call that only reads.
 */
const rolesByOrigin: Readonly<Record<Origin, readonly [ofChange: Role, ofRead: Role]>> = {
  press: ['order', 'search'],
  choice: ['choice', 'search'],
  typing: ['typing', 'search'],
  amount: ['amount', 'amount'],
  part: ['notice', 'part'],
  page: ['notice', 'polling'],
};

/** Determines the role of a call. `ownParameters` are the parameters of the action itself. */
export function determineRole(
  { type, url = '' }: Pick<ActionDefinition, 'type' | 'url'>,
  ownParameters: Readonly<Record<string, string | null>>,
  origin: Origin,
): Role {
  if (sessionActions.has(url)) return 'sessionChange';
  const hasUrlParameter = actionsWithUrlParameter.has(url) && Boolean(ownParameters.url);
  const loadsPage = pageLoadActions.has(url) || (actionsWithUrlParameter.has(url) && !hasUrlParameter);
  if (loadsPage && origin === 'page') return 'refresh';
  if (loadsPage) return url === 'action:update_page_parameters' ? 'filter' : 'page';
  // An app action such as "action:fetch_or_reload" sends another request, whose type and URL are in its parameters.
  const request = hasUrlParameter ? ownParameters : { type, url };
  if (isAppActionUrl(request.url ?? '')) return 'appAction';
  if (request.type === 'navigation') return 'openPage';
  const [roleOfChange, roleOfRead] = rolesByOrigin[origin];
  return changingTypes.has(request.type ?? '') ? roleOfChange : roleOfRead;
}

/** App actions after which the app may belong to another account, country or shop. */
const sessionActions: ReadonlySet<string> = new Set([
  'action:logout',
  'action:change_locale',
  'action:change_country',
  'action:save_selected_poc',
]);
const pageLoadActions: ReadonlySet<string> = new Set(['action:load_page', 'action:reload_page']);
/** App actions that request the URL in their parameter `url`. Without this parameter, they reload the page. */
const actionsWithUrlParameter: ReadonlySet<string> = new Set([
  'action:fetch_or_reload',
  'action:update_page_parameters',
]);
/** The types of actions that change something at the backend. */
const changingTypes: ReadonlySet<string> = new Set(['post', 'put', 'patch', 'delete']);

/** Whether the app handles this URL itself instead of sending a request. Example: "action:logout". */
export function isAppActionUrl(url: string): boolean {
  return url.startsWith('action:') || url.startsWith('Galvor:');
}
