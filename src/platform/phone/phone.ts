import { downloadCalendarFile } from './calendar';
import { copyText } from './clipboard';
import { localFiles } from './localFiles';
import { hasPermission, requestPermission } from './permissions';
import { pickPicture, pickVideo } from './pickers';
import { findPosition } from './position';
import { push } from './push';
import { shareTextOrThrow } from './share';
import { withProgressBar } from './withProgressBar';

/** Functions of the phone that only some pages need. They load when a page first uses one of them. */
export const phone = {
  shareTextOrThrow,
  copyText,
  downloadCalendarFile,
  pickPicture,
  pickVideo,
  findPosition,
  hasPermission,
  requestPermission,
  files: localFiles,
  withProgressBar,
  push,
};
export type Phone = typeof phone;
