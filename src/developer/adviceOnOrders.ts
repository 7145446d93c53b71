import type { ActionCall } from '../engine/actions/actionCall';
import type { Obstacle, SendingRule } from '../engine/actions/queueEntry';
import { roles } from '../engine/actions/roles';

/** Explains why the app hasn't sent a request that the shopper started with a tap, such as an order. */
export function explainObstacle(url: string, { rule, other }: Obstacle): string {
  return `${url}: ${reasons[rule](other ? nameOf(other) : 'another request')}`;
}

const reasons: Readonly<Record<SendingRule, (other: string) => string>> = {
  waits: (other) => `Not sent for 3 seconds, because it waits for ${other}.`,
  failedChange: (other) => `Not sent, because the change before it failed: ${other}.`,
  otherShopper: () => 'Not sent, because the shopper has changed the account or the shop since the tap.',
  otherValues: (other) => `Not sent, because ${other} has changed since the tap.`,
  lostPage: (other) => `Not sent, because ${other} is outdated and can't be reloaded.`,
  repeatedTap: (other) => `Not sent again, because ${other} is not finished, and nothing has changed since.`,
  missingField: () => 'Not sent, because a field has not been loaded yet.',
  fault: () => 'Not sent, because of the error above.',
};

/** Returns the route of a page, or the URL of any other request. */
function nameOf({ role, url, from }: ActionCall): string {
  return roles[role].loadsPage && from ? `the page ${from}` : url;
}
