/*
 * Maps type names to components, two of them under a second name; the lazy registry finds this
 * object by its file and export name.
 */
import { circularProgressPavo } from './circularProgressPavo';
import { loadingDots } from './loadingDots';
import { loadMore } from './loadMore';
import { progressMeter } from './progressMeter';
import { skeletonLoader } from './skeletonLoader';

export const components = {
  loadingDots,
  skeletonLoader,
  skeleton: skeletonLoader,
  progressMeter,
  linearProgress: progressMeter,
  loadMore,
  circularProgressPavo,
};
