import type { SerializedUserInput } from '../../engine/nodes/userInput';
import type { Device } from '../../platform/device';
import { shopperKey } from '../../platform/settings';

/** The key under which this tab stores the inputs that the shopper had filled in when the session ended. */
export const storedFormKey = 'form 2';

export interface StoredForm {
  readonly shopper: string;
  /** The path and the query of the page. */
  readonly address: string;
  readonly filledIn: SerializedUserInput;
}

/**
 * Returns the inputs that were stored when the session ended, and deletes them. If another shopper has signed in since
 * then, deletes the inputs without returning them. While the shopper is on another page, the inputs stay stored.
 */
export function takeStoredForm(
  address: string,
  { tabStore, store }: Pick<Device, 'tabStore' | 'store'>,
): SerializedUserInput | undefined {
  const [stored, shopper] = [tabStore.read(storedFormKey), store.read(shopperKey)];
  if (!stored || !shopper) return undefined;
  const form: StoredForm = JSON.parse(stored);
  if (form.shopper !== shopper) {
    tabStore.remove(storedFormKey);
    return undefined;
  }
  if (form.address !== address) return undefined;
  tabStore.remove(storedFormKey);
  return form.filledIn;
}
