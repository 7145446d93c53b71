import { downloadCalendarFile } from './calendar';
import { copyText } from './clipboard';
import { localFiles } from './localFiles';
import { hasOrNeedsNoPermission, requestPermissionIfNeeded } from './permissions';
import { pickPictureAndCompressIfRequested, recordVideoOrPickUnlessTooLong } from './pickers';
import { findPositionUnlessDenied } from './position';
import { push } from './push';
import { shareTextOrThrow } from './share';
import { showProgressBarDuring } from './showProgressBarDuring';

/** Functions of the phone that only some pages need. They load when a page first uses one of them. */
export const phone = {
  shareTextOrThrow,
  copyText,
  downloadCalendarFile,
  pickPictureAndCompressIfRequested,
  recordVideoOrPickUnlessTooLong,
  findPositionUnlessDenied,
  hasOrNeedsNoPermission,
  requestPermissionIfNeeded,
  files: localFiles,
  showProgressBarDuring,
  push,
};
export type Phone = typeof phone;
