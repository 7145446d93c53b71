import { addToCalendar } from './calendar';
import { copyText } from './clipboard';
import { localFiles } from './localFiles';
import { askForPermission, isPermitted } from './permissions';
import { pickFilm, pickPicture } from './pickers';
import { findPosition } from './position';
import { push } from './push';
import { shareText } from './share';
import { showTransfer } from './transfer';

/** What only some pages ask of the phone. It loads with the first of them. */
export const phone = {
  shareText,
  copyText,
  addToCalendar,
  pickPicture,
  pickFilm,
  findPosition,
  isPermitted,
  askForPermission,
  files: localFiles,
  showTransfer,
  push,
};
export type Phone = typeof phone;
