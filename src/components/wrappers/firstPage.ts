/*
 * Gathers the wrapper components for a first page into one object, in which each is found under
 * its own name.
 */
import { contentFragment } from './contentFragment';
import { gestureDetector } from './gestureDetector';
import { ignorePointer } from './ignorePointer';
import { inkWell } from './inkWell';
import { overlayStyle } from './overlayStyle';
import { visibilityChanged } from './visibilityChanged';

export const components = {
  inkWell,
  ignorePointer,
  overlayStyle,
  gestureDetector,
  contentFragment,
  visibilityChanged,
};
