import { parameter } from '../../engine/actions/parameters';
import type { RecordOf, RecordType } from '../../records/record';
import type { AppServices } from '../appServices';

/** Parameters for the message that is shown if the shopper denies a permission. */
export const refusalParameters = {
  /**
   * The message to show if the shopper denies the permission. The message is only shown if
   * `permissionDeniedActionLabel` is given, too.
   */
  permissionDeniedMessage: parameter.text(),
  /**
   * The message about a denied permission is only shown if this label is set. The label itself is never shown: it
   * belongs to a button that opens the phone's settings, which browsers can't do.
   */
  permissionDeniedActionLabel: parameter.text(),
};
type Refusal = RecordOf<RecordType<typeof refusalParameters>>;

/**
 * Asks the shopper for these permissions, and returns whether all are granted. If one is denied, shows
 * `permissionDeniedMessage`.
 */
export async function requestPermissions(
  names: readonly string[],
  { permissionDeniedMessage: message, permissionDeniedActionLabel: label }: Partial<Refusal>,
  app: AppServices,
): Promise<boolean> {
  const { hasPermission, requestPermission } = await app.device.loadPhone();
  const permitted = await Promise.all(names.map(hasPermission));
  if (permitted.every(Boolean)) return true;
  const answers: boolean[] = [];
  // Ask for one permission at a time, because the phone shows only one permission dialog at a time.
  for (const name of names) answers.push(await app.lifecycle.markAskingPermissionDuring(() => requestPermission(name)));
  const areAllGranted = answers.every(Boolean);
  if (!areAllGranted && message && label) app.messages.showOrPostpone({ type: 'banner', style: 'error', message });
  return areAllGranted;
}
