import type { ActionResult } from '../../engine/actions/response';
import type { Role } from '../../engine/actions/roles';
import type { Texts } from '../../network/dependencies';
import type { AppServices } from '../appServices';

/** Does one thing that pages ask the app for. Without a result all went well and nothing follows. */
export type ActionHandler = (request: ActionRequest, app: AppServices) => Promise<ActionResult | undefined>;

/** What a handler gets of a call. The app's own code hands over only what the action reads. */
export interface ActionRequest {
  /** The action's name, a route or an address. */
  readonly url?: string;
  /** "get", "post", "navigation" ... */
  readonly type?: string;
  readonly parameters?: Texts;
  /** What the shopper has filled in on the page, for actions of the app that take it. */
  readonly filledIn?: Texts;
  /** The parameters that hold hidden text. */
  readonly secretKeys?: readonly string[];
  /** The id of the page that asks, and its route. That page may be covered by now, or closed. */
  readonly page?: string | undefined;
  readonly from?: string | undefined;
  /** What the cache has is only for when the backend takes long. */
  readonly preferNew?: boolean | undefined;
  /** The answer is a page that isn't there yet. */
  readonly opensPage?: boolean | undefined;
  /** What it is for. */
  readonly role?: Role;
  /** The action waited in a queue: the backend expects what follows from it in a list, too. */
  readonly inList?: boolean;
  /** Another call follows at once, and loads the page again. */
  readonly isFollowed?: boolean;
}
