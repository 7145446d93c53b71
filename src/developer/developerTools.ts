import type { DeveloperChoice } from '../services/configuration/networkSettings';
import { EventLog } from './eventLog';
import { RequestLog } from './requestLog';

/** The logs of the developer tools, and the backend that the developer has chosen. */
export interface DeveloperTools {
  readonly requests: RequestLog;
  readonly events: EventLog;
  readonly chosenBackend: DeveloperChoice;
}

export function createDeveloperTools(): DeveloperTools {
  return { requests: new RequestLog(), events: new EventLog(), chosenBackend: {} };
}
