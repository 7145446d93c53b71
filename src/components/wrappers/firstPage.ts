import { overlayStyle } from './overlayStyle';
import { gestureDetector, ignorePointer, inkWell } from './press';
import { contentFragment, visibilityChanged } from './visibility';

export const components = {
  inkWell,
  ignorePointer,
  overlayStyle,
  gestureDetector,
  contentFragment,
  visibilityChanged,
};
