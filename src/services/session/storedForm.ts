import type { SerializedUserInput } from '../../engine/nodes/userInput';
import type { Device } from '../../platform/device';
import { shopperKey } from '../../platform/settings';

/** What somebody had filled in when their session ended. It goes with the tab. */
export const storedFormKey = 'form 2';

export interface StoredForm {
  readonly shopper: string;
  /** Where the page was. */
  readonly address: string;
  readonly filledIn: SerializedUserInput;
}

/** They get it back once, on the same page, and nobody else does. */
export function takeStoredForm(
  address: string,
  { tabStore, store }: Pick<Device, 'tabStore' | 'store'>,
): SerializedUserInput | undefined {
  const [kept, shopper] = [tabStore.read(storedFormKey), store.read(shopperKey)];
  if (!kept || !shopper) return undefined;
  const form: StoredForm = JSON.parse(kept);
  const isTheirs = form.shopper === shopper;
  if (isTheirs && form.address !== address) return undefined;
  tabStore.remove(storedFormKey);
  return isTheirs ? form.filledIn : undefined;
}
