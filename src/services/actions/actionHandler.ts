import type { ActionResult } from '../../engine/actions/response';
import type { Role } from '../../engine/actions/roles';
import type { Texts } from '../../network/dependencies';
import type { AppServices } from '../appServices';

/** Runs one kind of action. If it returns no result, the action has succeeded and nothing else happens. */
export type ActionHandler = (request: ActionRequest, app: AppServices) => Promise<ActionResult | undefined>;

/**
 * The properties of a call that action handlers can read. When the app itself runs an action, it only sets the
 * properties that this action needs.
 */
export interface ActionRequest {
  /** The name of an app action, a route or a web address. */
  readonly url?: string;
  /** The type of the action, such as "get", "post" or "navigation". */
  readonly type?: string;
  readonly parameters?: Texts;
  /** The values of the inputs on the page, for app actions that accept them. */
  readonly filledIn?: Texts;
  /** The names of the parameters that contain secrets. */
  readonly secretKeys?: readonly string[];
  /** The id of the page that runs the action. The page may be covered or closed by now. */
  readonly page?: string | undefined;
  /** The path of the page that runs the action. */
  readonly from?: string | undefined;
  /** Uses a cached response only if the backend is slow or fails. */
  readonly preferFresh?: boolean | undefined;
  /** True if the request loads a new page, false if it updates a page that is already open. */
  readonly opensPage?: boolean | undefined;
  /** The purpose of the call. */
  readonly role?: Role;
  /**
   * Whether to send the parameters as a list. The backend expects a list for requests from actions that have waited in
   * a queue.
   */
  readonly sendsParametersAsList?: boolean;
  /** Whether another call follows immediately and reloads the page, so that this call doesn't have to. */
  readonly anotherCallFollows?: boolean;
}
