import type { AppParts } from '../actions/handler';

/** There while choices of the preferences screen wait to be sent. They outlast a sign-out, and so does this. */
export const unsentMark = 'persistent:unsent_choices';

/** Shoppers who have none waiting load nothing for it. */
export async function sendUnsentChoices(app: AppParts): Promise<void> {
  if (app.device.store.read(unsentMark)) await (await import('./consent')).sendChoices(app);
}
