import { parameter } from '../../engine/actions/parameters';
import type { Of, RecordType } from '../../records/record';
import type { AppParts } from '../parts';

/** They have no button: a browser can't open the phone's settings. */
export const refusal = {
  /** Is said when the shopper refuses, if there is also a label. */
  permissionDeniedMessage: parameter.text(),
  permissionDeniedActionLabel: parameter.text(),
};
type Refusal = Of<RecordType<typeof refusal>>;

/** Whether all of these are permitted, after asking for each. When one is refused, the page's words say what that means. */
export async function askForPermissions(
  names: readonly string[],
  { permissionDeniedMessage: message, permissionDeniedActionLabel: label }: Partial<Refusal>,
  app: AppParts,
): Promise<boolean> {
  const { isPermitted, askForPermission } = await app.device.phone();
  const permitted = await Promise.all(names.map(isPermitted));
  if (permitted.every(Boolean)) return true;
  let areAllGiven = true;
  for (const name of names) areAllGiven = (await app.life.whileAsking(() => askForPermission(name))) && areAllGiven;
  if (!areAllGiven && message && label) app.messages.show({ type: 'banner', style: 'error', message });
  return areAllGiven;
}
