import { type ActionCall, itemCall } from '../engine/actions/call';
import type { ActionQueues } from '../engine/actions/queue';
import type { Device } from '../platform/device';
import { shopperIn } from '../platform/settings';
import type { AppParts } from '../services/parts';

const key = 'untold';
/** After so many milliseconds they may have set something else on another phone. */
const patience = 60_000;

/** Somebody has left, and nobody knows what of this has reached the shop, and in which order. */
interface Untold {
  readonly leftAt: number;
  readonly shopper: string;
  readonly calls: readonly Pick<ActionCall, 'type' | 'url' | 'parameters' | 'queue' | 'role' | 'from'>[];
}

/** The phone may end the app while it is away. */
export function keepUntold({ tab, store }: Device, queues: ActionQueues): void {
  const calls = queues.unsettled.flatMap(({ mayBeToldAgain, call }) => {
    const { type, url, parameters, queue, role, from, secretKeys } = call;
    return mayBeToldAgain && secretKeys.length === 0 ? { type, url, parameters, queue, role, from } : [];
  });
  if (calls.length === 0) return;
  tab.write(key, JSON.stringify({ leftAt: Date.now(), shopper: nameOf(store), calls } satisfies Untold));
}

/** The app is still there, and knows itself what it has to tell. */
export function forgetUntold({ tab }: Device): void {
  tab.remove(key);
}

/** The app has begun anew, and tells all that once more, ahead of all else. False when there is nothing to tell. */
export async function tellUntold({ device, engine }: AppParts, queues: ActionQueues): Promise<boolean> {
  const kept = device.tab.read(key);
  forgetUntold(device);
  if (!kept) return false;
  const { leftAt, shopper, calls }: Untold = JSON.parse(kept);
  if (Date.now() - leftAt > patience || shopper !== nameOf(device.store)) return false;
  const told = calls.map(({ url, type, parameters, ...rest }) =>
    queues.run({ ...itemCall({ action: url, type, parameters }, engine.states), ...rest }),
  );
  await Promise.all(told);
  return told.length > 0;
}

function nameOf(store: Device['store']): string {
  return JSON.stringify(shopperIn(store));
}
