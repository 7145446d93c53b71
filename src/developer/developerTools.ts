import type { DeveloperChoice } from '../services/configuration/networkSettings';
import { EventLog } from './eventLog';
import { RequestLog } from './requestLog';

/** What developers learn of the app, and what they have chosen for it. */
export interface DeveloperTools {
  readonly requests: RequestLog;
  readonly events: EventLog;
  readonly choice: DeveloperChoice;
}

export function createDeveloperTools(): DeveloperTools {
  return { requests: new RequestLog(), events: new EventLog(), choice: {} };
}
