import type { JsonMap } from '../../records/codecs';
import type { Layer } from '../overlays/layer';
import type { Edit, Source } from '../state/timeline';

/** What a component says when something happens on it, to the action that the document ties to it. */
export interface ActionEvent {
  /** The id of the component's own context. */
  readonly contextId?: string | undefined;
  /** The component that says it. */
  readonly control?: Control | undefined;
  /** What has brought the component as it is. */
  readonly cause?: Source | undefined;
  /** What the action's operators may take as their input. */
  readonly input?: string | undefined;
  /** Texts that join the page's parameters. */
  readonly values?: Readonly<Record<string, string | null>> | undefined;
  /** What the shopper has done to the input that holds the values. */
  readonly edit?: Edit | undefined;
  /** The shopper has chosen the values, and no input holds them. */
  readonly isChoice?: boolean | undefined;
  /** The input is a text, and the shopper may be typing on. */
  readonly isTyped?: boolean | undefined;
  /** What it tells is an amount, or something else that the component keeps itself. */
  readonly callbacks?: ChangeCallbacks | undefined;
  /** It happens without a tap: see `runAsAutomaticAction`. */
  readonly isAutomatic?: boolean | undefined;
  /** The dialog or tray that the component is in; none on the page itself. */
  readonly layer?: Layer | undefined;
  /** Asks once more for what has not come, when the network may be back. */
  readonly retry?: (() => void) | undefined;
  /** Only the action's own parameters and the event's values are sent, and nothing else is done. */
  readonly sendsOnlyOwnValues?: boolean | undefined;
  /** The page's form has set it off itself, and isn't looked at again before its requests. */
  readonly isFromForm?: boolean | undefined;
}

/** A component on the page. It stays the same when its node comes anew, with another total or in another row. */
export interface Control {
  /** When its latest node has come, in the order of all that happens in the app. */
  changedAt: number;
  /** What that says. */
  document?: JsonMap | undefined;
  /** The name that the document gives it, on whichever page. */
  key?: string | undefined;
}

/** What a component tells the backend, and wants to hear of. */
export interface ChangeCallbacks {
  /** What the shopper has done. */
  readonly edits?: readonly Edit[];
  /** Something newer holds by now, so nobody needs to hear of it. */
  readonly isReplaced?: (() => boolean) | undefined;
  readonly onAccepted?: () => void;
  /** The backend has not taken it, and is not told again. */
  readonly onRefused?: (() => void) | undefined;
  /** Without an answer it counts as refused. */
  readonly neverRetry?: boolean;
}
