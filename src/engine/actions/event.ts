import type { Ground } from '../overlays/ground';
import type { Moment, Question } from '../state/timeline';
import type { ActionResult } from './response';

/** What a component says when something happens on it, to the action that the document ties to it. */
export interface ActionEvent {
  /** The id of the component's own context. */
  readonly contextId?: string | undefined;
  /** The node that says it, where answers can put another one in its place. */
  readonly nodeId?: string | undefined;
  /** What the action's operators may take as their input. */
  readonly input?: string | undefined;
  /** Texts that join the page's parameters. */
  readonly values?: Readonly<Record<string, string | null>> | undefined;
  /** The shopper has chosen the values, and no input holds them. */
  readonly isChoice?: boolean | undefined;
  /** The dialog or tray that the component is in; none on the page itself. */
  readonly ground?: Ground | undefined;
  /** What has brought the component as it is. */
  readonly cause?: Moment | undefined;
  /** A part of the page has come into view. What comes of that must not read like an answer to what the shopper does. */
  readonly isByItself?: boolean | undefined;
  /** Asks once more for what has not come, when the network may be back. */
  readonly askAgain?: (() => void) | undefined;
  /** For whoever wants to know what becomes of the event. */
  readonly onCall?: OnCall | undefined;
  /** The name of the field in which the shopper is typing, or has typed. Of what waits to be told of it only the latest is. */
  readonly typedIn?: string | undefined;
  /** Only the action's own parameters and the event's values are sent, and nothing else is done. */
  readonly isAlone?: boolean | undefined;
  /** The page's form has set it off itself, and isn't looked at again before its requests. */
  readonly isFromForm?: boolean | undefined;
}

/** Is told of each call that an event sets off. What it gives back is told the answer, before the page is. */
export type OnCall = (question: Question) => (result: ActionResult) => void;
