import { type ActionCall, itemCall } from '../engine/actions/call';
import { shopperIn } from '../platform/settings';
import type { App } from './createApp';

const key = 'untold';
/** After so many milliseconds they may have set something else on another phone. */
const patience = 60_000;

/** Somebody has left, and nobody knows what of this has reached the shop, and in which order. */
interface Untold {
  readonly leftAt: number;
  readonly shopper: string;
  readonly calls: readonly Pick<ActionCall, 'type' | 'url' | 'parameters' | 'queue' | 'role' | 'from'>[];
}

type Tab = Pick<App, 'device' | 'queues'>;

/** The phone may end the app while it is away. */
export function keepUntold({ device: { tab, store }, queues }: Tab): void {
  const calls = queues.unsettled.flatMap(({ mayBeToldAgain, call }) => {
    const { type, url, parameters, queue, role, from, secretKeys } = call;
    return mayBeToldAgain && secretKeys.length === 0 ? { type, url, parameters, queue, role, from } : [];
  });
  if (calls.length === 0) return;
  tab.write(key, JSON.stringify({ leftAt: Date.now(), shopper: nameOf(store), calls } satisfies Untold));
}

/** The app is still there, and knows itself what it has to tell. */
export function forgetUntold({ device: { tab } }: Tab): void {
  tab.remove(key);
}

/** The app has begun anew. It tells all that once more, ahead of all else, and then the page asks how things are. */
export function tellUntold({ device: { tab, store }, queues, pages, engine }: App): void {
  const kept = tab.read(key);
  tab.remove(key);
  if (!kept) return;
  const { leftAt, shopper, calls }: Untold = JSON.parse(kept);
  if (Date.now() - leftAt > patience || shopper !== nameOf(store)) return;
  const told = calls.map(({ url, type, parameters, ...rest }) =>
    queues.run({ ...itemCall({ action: url, type, parameters }, engine.states), ...rest }),
  );
  void Promise.all(told).then(() => pages.top?.reload('quietly'));
}

function nameOf(store: Tab['device']['store']): string {
  return JSON.stringify(shopperIn(store));
}
