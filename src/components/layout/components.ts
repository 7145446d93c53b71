import { clipPath } from './clipPath';
import { layoutBuilder } from './layoutBuilder';
import { transformRotate } from './transformRotate';
import { transformScale } from './transformScale';
import { transformTranslate } from './transformTranslate';

export const components = { clipPath, layoutBuilder, transformRotate, transformScale, transformTranslate };
