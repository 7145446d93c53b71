import type { JsonMap } from '../../records/codecs';
import type { Layer } from '../overlays/layer';
import type { Edit, Source } from '../state/timeline';

/**
 * An event on a component, such as a tap. The document defines which action runs on the event, and that action receives
 * this object.
 */
export interface ActionEvent {
  /** The id of the component's context. */
  readonly contextId?: string | undefined;
  /** The component on which the event happened. */
  readonly control?: Control | undefined;
  /** The edit or response that has last changed the component. */
  readonly cause?: Source | undefined;
  /** The new value. The operators of the action can use it as "[var:system:inputResult]". */
  readonly input?: string | undefined;
  /** Values that are sent as parameters. */
  readonly values?: Readonly<Record<string, string | null>> | undefined;
  /** The edit that set the values. Undefined if the component doesn't store its values, as is the case for buttons. */
  readonly edit?: Edit | undefined;
  /**
   * Whether the shopper chose `values` in a component that doesn't store them, such as a street map. The values then
   * count as the shopper's input, although there is no `edit`.
   */
  readonly isChoice?: boolean | undefined;
  /** Whether the value is a text that the shopper may still be typing. */
  readonly isTyped?: boolean | undefined;
  /**
   * Tells the component whether its change was accepted or refused. Only set by components that keep track of their
   * value themselves, such as the amount of a product.
   */
  readonly callbacks?: ChangeCallbacks | undefined;
  /** Whether the event happened without a tap. See `runAsAutomaticAction`. */
  readonly isAutomatic?: boolean | undefined;
  /** The dialog or tray that contains the component. Undefined on the page itself. */
  readonly layer?: Layer | undefined;
  /** Requests a missing part of the page again. Called when the network may be back. */
  readonly retry?: (() => void) | undefined;
  /**
   * Whether to send only the action's own parameters and `values`, without the values of the page. The action then
   * changes nothing on the page itself, and has no follow-up actions.
   */
  readonly sendsOnlyOwnValues?: boolean | undefined;
  /**
   * Whether the action runs because the shopper has submitted the form. The form has already been validated then, so it
   * isn't validated again.
   */
  readonly isFromForm?: boolean | undefined;
}

/**
 * Identifies a component on a page. The object stays the same when a response replaces the component's node, for
 * example with a new total.
 */
export interface Control {
  /** When the current node arrived, in the logical time that `currentLogicalTime` returns. */
  changedAt: number;
  /** The document of the current node. */
  document?: JsonMap | undefined;
  /**
   * The key that the document gives the component. It identifies a button even after the page was closed and opened
   * again.
   */
  key?: string | undefined;
}

/**
 * The shopper's edits that a request sends to the backend, and callbacks that tell the component whether the backend
 * has accepted them.
 */
export interface ChangeCallbacks {
  readonly edits?: readonly Edit[];
  /** Whether the component has a newer value, so that this change needn't be sent any more. */
  readonly isReplaced?: (() => boolean) | undefined;
  readonly onAccepted?: () => void;
  /** Called when the backend has refused the change, or when the change got lost and won't be sent again. */
  readonly onRefused?: (() => void) | undefined;
  /** Whether a lost change counts as refused, instead of being sent again. */
  readonly neverRetry?: boolean;
}
