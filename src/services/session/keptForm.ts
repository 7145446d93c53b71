import type { WrittenForm } from '../../engine/nodes/filledIn';
import type { Device } from '../../platform/device';
import { shopperKey } from '../../platform/settings';

/** What somebody had filled in when their session ended. It goes with the tab. */
export const formKey = 'form 2';

export interface KeptForm {
  readonly shopper: string;
  /** Where the page was. */
  readonly address: string;
  readonly filledIn: WrittenForm;
}

/** They get it back once, on the same page, and nobody else does. */
export function takeForm(
  address: string,
  { tabStore, store }: Pick<Device, 'tabStore' | 'store'>,
): WrittenForm | undefined {
  const [kept, shopper] = [tabStore.read(formKey), store.read(shopperKey)];
  if (!kept || !shopper) return undefined;
  const form: KeptForm = JSON.parse(kept);
  const isTheirs = form.shopper === shopper;
  if (isTheirs && form.address !== address) return undefined;
  tabStore.remove(formKey);
  return isTheirs ? form.filledIn : undefined;
}
