import { align, center } from './align';
import { container } from './container';
import { fittedBox } from './fittedBox';
import { column, expanded, flexible, row, spacer } from './flex';
import { aspectRatio, clipPath, opacity } from './frames';
import { layoutBuilder } from './layoutBuilder';
import { mediaQuery } from './mediaQuery';
import { padding } from './padding';
import { bottomSafeArea, safeArea } from './safeArea';
import { sizedBox } from './sizedBox';
import { positioned, stack } from './stack';
import { transformRotate, transformScale, transformTranslate } from './transforms';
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
