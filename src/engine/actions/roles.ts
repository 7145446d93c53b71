import type { ActionDefinition } from './records';

/**
 * The rules for calls with the same role: which calls they wait for, which calls wait for them, and when the shopper
 * sees a message about a failure.
 */
interface RoleRules {
  /**
   * Who made the change that the call sends to the backend. Undefined if the call sends no change.
   *
   * "shopper": later changes wait for the response to this call. "page": the page sends the change automatically, for
   * example to report that the shopper has seen a message. No other call waits for the response.
   */
  readonly changeBy?: 'shopper' | 'page';
  /** Whether the call sets a value, such as an amount, and can safely be sent twice. */
  readonly isIdempotent?: boolean;
  /** Whether later orders are blocked if this call fails. */
  readonly blocksOrdersWhenFailed?: boolean;
  /** The maximum time that later pages and searches wait for the response to this call, in milliseconds. */
  readonly delaysReadsMs?: number;
  /**
   * Whether the call waits for the responses to earlier changes. The time limit is the largest `delaysReadsMs` of these
   * changes.
   */
  readonly waitsForChanges?: boolean;
  /**
   * Whether the response is a whole page. If the page lacks one of the shopper's recent changes, it is loaded again.
   */
  readonly loadsPage?: boolean;
  /**
   * Whether the call searches or filters. Such a call sends the values of all search controls, so its response shows
   * whether the backend accepts these values.
   */
  readonly isSearch?: boolean;
  /**
   * If the shopper opens another page, dialog or tray before the response arrives, they stay there: the response
   * doesn't open its page.
   */
  readonly staysOnPage?: boolean;
  /**
   * When the shopper sees a message about a failed call. "always": after every failure. "lost": only if there was no
   * readable response. "never": no message, because the shopper doesn't wait for the result.
   */
  readonly reportsFailure: 'always' | 'lost' | 'never';
}

const userChange = { changeBy: 'shopper', delaysReadsMs: 1000, reportsFailure: 'always' } as const;
const userSetting = { ...userChange, isIdempotent: true, staysOnPage: true } as const;
const read = { waitsForChanges: true, staysOnPage: true, reportsFailure: 'always' } as const;

const table = {
  /**
   * The press of a button that changes something at the backend, such as "Order", "Add" or a heart. The call sends all
   * values of the page.
   */
  order: userChange,
  /**
   * The amount of a product. Pages that open right after a change wait longer for an amount than for other changes,
   * because a cart without the product that was just added looks wrong.
   */
  amount: { ...userSetting, blocksOrdersWhenFailed: true, delaysReadsMs: 5000 },
  /**
   * A value that the shopper has chosen in a control, such as a delivery day. The control sends the value immediately.
   */
  choice: { ...userSetting, blocksOrdersWhenFailed: true },
  /**
   * A text that the shopper types. If the backend refuses the text, it stays on the screen and is sent with the next
   * order, so the failure doesn't block orders.
   */
  typing: userSetting,
  /** A change that the page sends automatically, for example to report that the shopper has seen the page. */
  notice: { changeBy: 'page', reportsFailure: 'never' },

  /**
   * A search, or a similar request whose result the shopper is waiting for. A new search replaces an earlier search
   * that has no response yet.
   */
  search: { ...read, isSearch: true },
  /** A part of a page that is loaded with a separate request, such as the next products of a list. */
  part: { ...read, reportsFailure: 'lost' },
  /** A request for a page that opens, or that the shopper reloads. */
  page: { ...read, loadsPage: true },
  /** A request for the current page with other parameters, such as a filter. */
  filter: { ...read, isSearch: true, loadsPage: true },
  /** A request that reloads an outdated page automatically. */
  refresh: { ...read, loadsPage: true, reportsFailure: 'never' },
  /** A request that the page sends automatically, for example to show where the courier is. */
  polling: { ...read, staysOnPage: false, reportsFailure: 'never' },

  /**
   * The shopper signs out, or switches to another country or shop. Earlier changes belong to the old session, so they
   * are sent before this call.
   */
  sessionChange: { waitsForChanges: true, reportsFailure: 'lost' },
  /** Opens another page of the app, or a website. */
  openPage: { staysOnPage: true, reportsFailure: 'lost' },
  /**
   * An action that the app runs itself, such as sharing a text. If the shopper cancels the action, it counts as failed.
   */
  appAction: { reportsFailure: 'lost' },
} satisfies Readonly<Record<string, RoleRules>>;

/** The purpose of a call, such as "order" or "search". It is determined once, when the call is created. */
export type Role = keyof typeof table;

export const roles: Readonly<Record<Role, RoleRules>> = table;

/** The cause of a call, such as the press of a button. Calls that the app makes without a page count as a "press". */
export type Origin = 'press' | 'choice' | 'typing' | 'amount' | 'part' | 'page';

/**
 * The roles for each origin: first the role of a call that changes something at the backend, then the role of a call
 * that only reads data.
 */
const rolesByOrigin: Readonly<Record<Origin, readonly [ofChange: Role, ofRead: Role]>> = {
  press: ['order', 'search'],
  choice: ['choice', 'search'],
  typing: ['typing', 'search'],
  amount: ['amount', 'amount'],
  part: ['notice', 'part'],
  page: ['notice', 'polling'],
};

/** Determines the role of a call. `ownParameters` doesn't include the parameters that the page adds to the action. */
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
  // An app action such as "action:fetch_or_reload" sends a request of its own. The type and URL of this request are in
  // the parameters of the action.
  const request = hasUrlParameter ? ownParameters : { type, url };
  if (isAppActionUrl(request.url ?? '')) return 'appAction';
  if (request.type === 'navigation') return 'openPage';
  const [roleOfChange, roleOfRead] = rolesByOrigin[origin];
  return changingTypes.has(request.type ?? '') ? roleOfChange : roleOfRead;
}

/** App actions that can switch the app to another account, country or shop. */
const sessionActions: ReadonlySet<string> = new Set([
  'action:logout',
  'action:change_locale',
  'action:change_country',
  'action:save_selected_poc',
]);
const pageLoadActions: ReadonlySet<string> = new Set(['action:load_page', 'action:reload_page']);
/**
 * App actions that send a request to the URL in their parameter `url`. Without this parameter, they reload the page.
 */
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
