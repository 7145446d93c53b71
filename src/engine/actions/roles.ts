import type { ActionDefinition } from './records';

/** What calls have to do with each other, and with whoever has set them off. */
interface RoleRules {
  /**
   * It tells the backend of something, and goes out after the answer to all that the "shopper" has told before. Nobody waits
   * for what the "page" tells.
   */
  readonly changeBy?: 'shopper' | 'page';
  /** The shopper has given something another value. That is always news, even if it is the value from before. */
  readonly isIdempotent?: boolean;
  /** No order goes out when it has failed. */
  readonly blocksOrdersWhenFailed?: boolean;
  /** So many milliseconds pages and searches wait for its answer. An order waits until its page has come with that. */
  readonly delaysReadsMs?: number;
  /** It only asks, and waits for what was told before it, as long as that holds it up. */
  readonly waitsForChanges?: boolean;
  /** It brings a page. One that went out too early is loaded again. */
  readonly loadsPage?: boolean;
  /** It takes along what all controls of the search say, so its answer decides about them. */
  readonly isSearch?: boolean;
  /** Its answer takes nobody off a page that they have opened since. */
  readonly staysOnPage?: boolean;
  /** Whether the shopper hears of its failure: "always", when it got "lost" on the way, or "never", as nobody waits for it. */
  readonly reportsFailure: 'always' | 'lost' | 'never';
}

const userChange = { changeBy: 'shopper', delaysReadsMs: 1000, reportsFailure: 'always' } as const;
const userSetting = { ...userChange, isIdempotent: true, staysOnPage: true } as const;
const read = { waitsForChanges: true, staysOnPage: true, reportsFailure: 'always' } as const;

const table = {
  /** The shopper presses what changes something: "Order", "Add", a heart. It takes along all that they have set. */
  order: userChange,
  /** How many of a product the shopper wants. Nobody wants to see a cart without the last bottle. */
  amount: { ...userSetting, blocksOrdersWhenFailed: true, delaysReadsMs: 5000 },
  /** What the shopper has chosen in a component that tells it at once. */
  choice: { ...userSetting, blocksOrdersWhenFailed: true },
  /** What the shopper types. Words that were refused stay on the screen, and an order takes them along. */
  typing: userSetting,
  /** The page tells something by itself: that it was seen, or left. */
  notice: { changeBy: 'page', reportsFailure: 'never' },

  /** The shopper wants to see something. The next one takes its place until it has an answer. */
  search: { ...read, isSearch: true },
  /** A part of the page. Each comes by itself. */
  part: { ...read, reportsFailure: 'lost' },
  /** A page that opens, or that the shopper loads again. */
  page: { ...read, loadsPage: true },
  /** The same page with other parameters, such as a filter. */
  filter: { ...read, isSearch: true, loadsPage: true },
  /** A page that brings itself up to date. */
  refresh: { ...read, loadsPage: true, reportsFailure: 'never' },
  /** The page asks by itself how things are. */
  polling: { ...read, staysOnPage: false, reportsFailure: 'never' },

  /** The shopper leaves for another account, country or point of contact. What they have told before is not for that. */
  sessionChange: { waitsForChanges: true, reportsFailure: 'lost' },
  /** Another page of the app opens, or an address outside. */
  openPage: { staysOnPage: true, reportsFailure: 'lost' },
  /** The app does it itself, at once. It may also fail because the shopper has thought better of it. */
  appAction: { reportsFailure: 'lost' },
} satisfies Readonly<Record<string, RoleRules>>;

/** What a call is for. It is decided once, where the call is made. */
export type Role = keyof typeof table;

export const roles: Readonly<Record<Role, RoleRules>> = table;

/** What has set a call off. What the app asks for by itself is like a press. */
export type Origin = 'press' | 'choice' | 'typing' | 'amount' | 'part' | 'page';

/** Who tells the backend of something has one of these roles, and who only asks has the other. */
const byOrigin: Readonly<Record<Origin, readonly [tells: Role, asks: Role]>> = {
  press: ['order', 'search'],
  choice: ['choice', 'search'],
  typing: ['typing', 'search'],
  amount: ['amount', 'amount'],
  part: ['notice', 'part'],
  page: ['notice', 'polling'],
};

/** `ownParameters` is what the action is given itself. */
export function determineRole(
  { type, url = '' }: Pick<ActionDefinition, 'type' | 'url'>,
  ownParameters: Readonly<Record<string, string | null>>,
  origin: Origin,
): Role {
  if (/^action:(logout|change_locale|change_country|save_selected_poc)$/.test(url)) return 'sessionChange';
  const mayAsk = /^action:(fetch_or_reload|update_page_parameters)$/.test(url);
  const asked = mayAsk && ownParameters.url ? { type: ownParameters.type, url: ownParameters.url } : { type, url };
  if ((mayAsk && asked.url === url) || /^action:(re)?load_page$/.test(url)) {
    if (origin === 'page') return 'refresh';
    return url === 'action:update_page_parameters' ? 'filter' : 'page';
  }
  if (isAppActionUrl(asked.url)) return 'appAction';
  if (asked.type === 'navigation') return 'openPage';
  const [tells, asks] = byOrigin[origin];
  return changingTypes.has(asked.type ?? '') ? tells : asks;
}

const changingTypes: ReadonlySet<string> = new Set(['post', 'put', 'patch', 'delete']);

/** The app does it itself; it has no address. */
export function isAppActionUrl(url: string): boolean {
  return url.startsWith('action:') || url.startsWith('Galvor:');
}
