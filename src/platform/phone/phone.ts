import { downloadCalendarFile } from './calendar';
import { copyText } from './clipboard';
import { localFiles } from './localFiles';
import { hasPermission, requestPermission } from './permissions';
import { pickPictureAndShrinkIfRequested, pickVideo } from './pickers';
import { getPositionOrUndefinedIfDenied } from './position';
import { push } from './push';
import { shareTextOrThrow } from './share';
import { withProgressBarOnPage } from './withProgressBar';

/** Functions of the phone that only some pages need. They load when a page first uses one of them. */
export const phone = {
  shareTextOrThrow,
  copyText,
  downloadCalendarFile,
  pickPicture: pickPictureAndShrinkIfRequested,
  pickVideo,
  findPosition: getPositionOrUndefinedIfDenied,
  hasPermission,
  requestPermission,
  files: localFiles,
  withProgressBar: withProgressBarOnPage,
  push,
};
export type Phone = typeof phone;
