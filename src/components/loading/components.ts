import { circularProgressPavo } from './circularProgress';
import { loadingDots } from './loadingDots';
import { loadMore } from './loadMore';
import { progressMeter } from './progressMeter';
import { skeletonLoader } from './Skeleton';

export const components = {
  loadingDots,
  skeletonLoader,
  skeleton: skeletonLoader,
  progressMeter,
  linearProgress: progressMeter,
  loadMore,
  circularProgressPavo,
};
