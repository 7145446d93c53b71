import { type ActionCall, itemCall } from '../engine/actions/call';
import type { ActionQueues } from '../engine/actions/queue';
import { type ActionResult, emptyResult } from '../engine/actions/response';
import type { Device } from '../platform/device';
import { shopperIn } from '../platform/settings';
import { followResult } from '../services/actions/results';
import type { AppParts } from '../services/parts';

const key = 'untold';
/** After so many milliseconds they may have set something else on another phone. */
const patience = 60_000;

/** Somebody has left, and nobody knows what of this has reached the shop, and in which order. */
interface Untold {
  readonly leftAt: number;
  readonly shopper: string;
  readonly calls: readonly (Pick<ActionCall, 'type' | 'url' | 'parameters' | 'queue' | 'role' | 'from'> & {
    /** It is an amount, a choice or words. An order goes out once. */
    readonly mayBeToldAgain: boolean;
  })[];
}

/** The phone may end the app while it is away. */
export function keepUntold({ tab, store }: Device, queues: ActionQueues): void {
  const calls = queues.unsettled.flatMap(({ mayBeToldAgain, isUnsent, call }) => {
    const { type, url, parameters, queue, role, from, secretKeys } = call;
    const isKept = secretKeys.length === 0 && (mayBeToldAgain || !isUnsent);
    return isKept ? { type, url, parameters, queue, role, from, mayBeToldAgain } : [];
  });
  if (calls.length === 0) return;
  tab.write(key, JSON.stringify({ leftAt: Date.now(), shopper: nameOf(store), calls } satisfies Untold));
}

/** The app is still there, and knows itself what it has to tell. */
export function forgetUntold({ tab }: Device): void {
  tab.remove(key);
}

/**
 * The app has begun anew. It tells all that once more, ahead of all else, and the shopper hears what was refused, and of an
 * order that may have arrived. False when there is nothing to tell.
 */
export async function tellUntold(app: AppParts, queues: ActionQueues): Promise<boolean> {
  const { device, engine, life } = app;
  const kept = device.tab.read(key);
  forgetUntold(device);
  if (!kept) return false;
  const { leftAt, shopper, calls }: Untold = JSON.parse(kept);
  if (Date.now() - leftAt > patience || shopper !== nameOf(device.store)) return false;
  const answers = await Promise.all(
    calls.map(async ({ url, type, parameters, mayBeToldAgain, ...rest }) => {
      const call = { ...itemCall({ action: url, type, parameters }, engine.states), ...rest };
      const lost: ActionResult = { ...emptyResult, outcome: 'lost' };
      return { call, result: mayBeToldAgain ? await queues.run(call) : lost, page: '' };
    }),
  );
  void life.calm.then(() => tellOfFailures(answers, app));
  return true;
}

/** The page that has asked is gone. What the answers want of it is, too. */
async function tellOfFailures(answers: readonly Parameters<typeof followResult>[0][], app: AppParts): Promise<void> {
  for (const { result, call, page } of answers) {
    const { outcome, message, overlayMessage } = result;
    const told = { ...emptyResult, outcome, message, overlayMessage };
    // Who has ordered can look there.
    const { openPageUnsure = '' } = call.parameters;
    const parameters = { openPageUnsure };
    if (outcome !== 'done') await followResult({ result: told, call: { ...call, parameters }, page }, app);
  }
}

function nameOf(store: Device['store']): string {
  return JSON.stringify(shopperIn(store));
}
