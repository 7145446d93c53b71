import { align } from './align';
import { aspectRatio } from './aspectRatio';
import { bottomSafeArea } from './bottomSafeArea';
import { center } from './center';
import { clipPath } from './clipPath';
import { column } from './column';
import { container } from './container';
import { expanded } from './expanded';
import { fittedBox } from './fittedBox';
import { flexible } from './flexible';
import { layoutBuilder } from './layoutBuilder';
import { mediaQuery } from './mediaQuery';
import { opacity } from './opacity';
import { padding } from './padding';
import { positioned } from './positioned';
import { row } from './row';
import { safeArea } from './safeArea';
import { sizedBox } from './sizedBox';
import { spacer } from './spacer';
import { stack } from './stack';
import { transformRotate } from './transformRotate';
import { transformScale } from './transformScale';
import { transformTranslate } from './transformTranslate';
import { wrap } from './wrap';

export const components = {
  align,
  aspectRatio,
  center,
  clipPath,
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
  layoutBuilder,
  safeArea,
  bottomSafeArea,
  transformScale,
  transformRotate,
  transformTranslate,
};
