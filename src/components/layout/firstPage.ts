/*
 * Collects the layout components from their own modules into one object, so that other code can
 * import them together.
 */
import { align } from './align';
import { aspectRatio } from './aspectRatio';
import { bottomSafeArea } from './bottomSafeArea';
import { center } from './center';
import { column } from './column';
import { container } from './container';
import { expanded } from './expanded';
import { fittedBox } from './fittedBox';
import { flexible } from './flexible';
import { mediaQuery } from './mediaQuery';
import { opacity } from './opacity';
import { padding } from './padding';
import { positioned } from './positioned';
import { row } from './row';
import { safeArea } from './safeArea';
import { sizedBox } from './sizedBox';
import { spacer } from './spacer';
import { stack } from './stack';
import { wrap } from './wrap';

/**
 * Each key is the name of the import, so renaming an import also renames the key. A component that
 * is imported above but not listed here isn't part of the object.
 */
export const components = {
  align,
  aspectRatio,
  center,
  column,
  container,
  expanded,
  fittedBox,
  flexible,
  mediaQuery,
  positioned,
  row,
  sizedBox,
  stack,
  wrap,
  opacity,
  padding,
  spacer,
  safeArea,
  bottomSafeArea,
};
