import type { JsonMap } from '../../records/codecs';
import type { Layer } from '../overlays/layer';
import type { Edit, Source } from '../state/timeline';

/**
 * An event on a component, such as a tap. The page's document defines the action that runs on this event. The action
 * receives this object.
 */
export interface ActionEvent {
  /** The id of the component's context. */
  readonly contextId?: string | undefined;
  /** The component on which the event happened. */
  readonly control?: Control | undefined;
  /** The shopper's edit or the response that last changed the component. */
  readonly cause?: Source | undefined;
  /** The new value. Expressions in the action can read it as "[var:system:inputResult]". */
  readonly input?: string | undefined;
  /** Values that are sent as parameters of the action. */
  readonly values?: Readonly<Record<string, string | null>> | undefined;
  /** The shopper's edit that set `values`. Undefined for components that don't store their values, such as buttons. */
  readonly edit?: Edit | undefined;
  /**
   * Whether the shopper chose `values` in a component that doesn't store them, such as a street map. The values then
   * count as the shopper's input, although there is no `edit`.
   */
  readonly isChoice?: boolean | undefined;
  /** Whether the value is a text that the shopper may still be typing, and not a final choice. */
  readonly isTyped?: boolean | undefined;
  /**
   * Tells the component whether the backend has accepted or refused its change. Only set by components that store their
   * value themselves, such as the amount of a product.
   */
  readonly callbacks?: ChangeCallbacks | undefined;
  /** Whether the event happened without a tap, for example when a picture has loaded. See `runAsAutomaticAction`. */
  readonly isAutomatic?: boolean | undefined;
  /** The dialog or tray that contains the component. Undefined on the page itself. */
  readonly layer?: Layer | undefined;
  /** Requests a missing part of the page again. Called when the network may be back. */
  readonly retry?: (() => void) | undefined;
  /**
   * Whether to send only the action's own parameters and `values`, without the values of the page. The action then only
   * sends its request: its changes to the page and its follow-up actions are skipped.
   */
  readonly sendsOnlyOwnValues?: boolean | undefined;
  /**
   * Whether the action runs because the shopper has submitted the form. The form has already been validated by then, so
   * it isn't validated a second time.
   */
  readonly isFromForm?: boolean | undefined;
}

/**
 * Identifies a component on a page. The object stays the same when a response replaces the component's node, for
 * example to show a new total price.
 */
export interface Control {
  /** When the component's current node arrived, as a logical time. See `currentLogicalTime`. */
  changedAt: number;
  /** The JSON document of the component's current node. */
  document?: JsonMap | undefined;
  /**
   * The key of the component in the page's document. The key identifies a button even after the page was closed and
   * opened again.
   */
  key?: string | undefined;
}

/**
 * The shopper's edits that a request sends to the backend, and callbacks that tell the component whether the backend
 * has accepted them.
 */
export interface ChangeCallbacks {
  readonly edits?: readonly Edit[];
  /** Returns whether the component has a newer value. If so, this change is not sent any more. */
  readonly isReplaced?: (() => boolean) | undefined;
  readonly onAccepted?: () => void;
  /** Called when the backend has refused the change, or when the request got lost and won't be sent again. */
  readonly onRefused?: (() => void) | undefined;
  /** If true, a change whose request got lost counts as refused. Otherwise, the change is sent again. */
  readonly neverRetry?: boolean;
}
