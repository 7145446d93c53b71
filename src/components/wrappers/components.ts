import { overlayStyle } from './overlayStyle';
import { gestureDetector, ignorePointer, inkWell } from './press';
import { contentFragment, visibilityChanged } from './visibility';

export const wrappersComponents = {
  inkWell,
  ignorePointer,
  overlayStyle,
  gestureDetector,
  contentFragment,
  visibilityChanged,
};
