import type { ActionCall } from '../engine/actions/actionCall';
import { maskSecrets } from '../records/maskSecrets';
import { maskSecretFieldsAndKnownSecrets, RecentEntriesLog } from './recentEntriesLog';

/** An action that the app has run, as the developer tools show it. */
export interface AnsweredAction {
  readonly type: string;
  readonly name: string;
  readonly url: string;
  readonly elapsed: string;
  readonly time: string;
  readonly detail: string;
}

export class EventLog extends RecentEntriesLog<AnsweredAction> {
  readonly record = (call: ActionCall, startedAt: Date): void => {
    const { type, url, parameters, secretKeys } = call;
    this.add({
      type,
      name: actionNameOf(call),
      url: maskSecrets(url),
      elapsed: `${Date.now() - startedAt.getTime()} ms`,
      time: startedAt.toISOString(),
      detail: JSON.stringify(maskSecretFieldsAndKnownSecrets(parameters, secretKeys), null, 2),
    });
  };
}

/** Returns the name of an action. Requests to the backend get names that look like those of the app's own actions. */
function actionNameOf({ url, paginated, type }: ActionCall): string {
  if (url.startsWith('action:')) return url;
  if (paginated) return 'action:load_fragment';
  return type === 'navigation' ? 'action:open_page' : 'action:generic_use_case';
}
