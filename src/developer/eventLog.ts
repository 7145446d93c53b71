import type { ActionCall } from '../engine/actions/call';
import { interactionKind } from '../engine/actions/interactions';
import { masked } from '../records/masked';
import { Log, maskedForm } from './log';

/** An action that the app has answered, as developers look at it. */
export interface AnsweredAction {
  readonly type: string;
  readonly name: string;
  readonly url: string;
  readonly elapsed: string;
  readonly time: string;
  readonly detail: string;
}

export class EventLog extends Log<AnsweredAction> {
  readonly record = (call: ActionCall, startedAt: Date): void => {
    const { type, url, parameters, secretKeys } = call;
    this.add({
      type,
      name: interactionKind(call),
      url: masked(url),
      elapsed: `${Date.now() - startedAt.getTime()} ms`,
      time: startedAt.toISOString(),
      detail: JSON.stringify(maskedForm(parameters, secretKeys), null, 2),
    });
  };
}
