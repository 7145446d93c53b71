import type { ActionItem, ActionResult } from '../../engine/actions/response';
import type { StoredTemplate } from '../../engine/nodes/templates';
import type { StateEngine } from '../../engine/state/engine';
import type { Listeners } from '../../engine/state/listeners';
import type { Network } from '../../network/network';
import type { Texts } from '../../network/parts';
import type { Device } from '../../platform/device';
import type { JsonMap } from '../../records/kinds';
import type { Sections } from '../configuration/sections';
import type { Messages } from '../messages/messages';
import type { Navigation } from '../navigation/navigation';
import type { OutsideServices } from '../outside/outside';
import type { Session } from '../session/session';
import type { AppLife } from '../start/life';

/** Does one thing that pages ask the app for. Without a result all went well and nothing follows. */
export type Handler = (request: ActionRequest, app: AppParts) => Promise<ActionResult | undefined>;

/** What a handler gets of a call. The app's own code hands over only what the action reads. */
export interface ActionRequest {
  /** The action's name, a route or an address. */
  readonly target?: string;
  /** "get", "post", "navigation" ... */
  readonly method?: string;
  readonly parameters?: Texts;
  /** What the shopper has filled in on the page, for actions of the app that take it. */
  readonly filledIn?: Texts;
  /** The parameters that hold hidden text. */
  readonly secretKeys?: readonly string[];
  /** The id of the page that asks. */
  readonly page?: string | undefined;
  /** What the cache has is only for when the backend takes long. */
  readonly preferNew?: boolean | undefined;
  /** The answer is a page that isn't there yet. */
  readonly opensPage?: boolean | undefined;
  /** The action waited in a queue: the backend expects what follows from it in a list, too. */
  readonly inList?: boolean;
  /** Another call follows at once, and loads the page again. */
  readonly isFollowed?: boolean;
}

/** What handlers work with. */
export interface AppParts {
  readonly navigation: Navigation;
  readonly messages: Messages;
  readonly network: Network;
  /** Settings of sign-in, consent and outside services. */
  readonly sections: Pick<Sections, 'read' | 'now' | 'kept' | 'known' | 'keep'>;
  readonly life: AppLife;
  /** Who is signed in. */
  readonly session: Session;
  /** Tells those who use the shopper's data that the permission to do so may have changed. */
  readonly consentChanges: Listeners;
  /** The phone: what it keeps, and what it can do. */
  readonly device: Device;
  readonly engine: StateEngine;
  /** The templates in memory. Open pages read the same list. */
  readonly templates: StoredTemplate[];
  readonly configurationAddress: () => string;
  /** Web addresses of these origins belong to the app and open inside it. */
  readonly ownOrigins: readonly string[];
  /** Runs an action as if the page on top had started it. */
  readonly runOnPage: (action: ActionItem) => void;
  /** Tells the outside services what has happened, as far as they may know. */
  readonly track: (event: string, properties: JsonMap, isForced?: boolean) => void;
  /** Undefined while they may hear nothing at all. */
  readonly outside: () => Promise<OutsideServices | undefined>;
  readonly report: (error: unknown) => void;
}

/** The page that the shopper sees loads again. */
export function reloadTop({ runOnPage }: Pick<AppParts, 'runOnPage'>, parameters: Texts = {}): void {
  runOnPage({ action: 'action:reload_page', type: 'get', parameters });
}

/** Most yes/no parameters are written in any letter case. */
export function isOn(parameter: string | undefined): boolean {
  return parameter?.toLowerCase() === 'true';
}
