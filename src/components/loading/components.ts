import { undrawn } from '../../engine/nodes/component';
import {
  CircularProgressPavoDefinition,
  LoadingDotsDefinition,
  LoadMoreDefinition,
  ProgressMeterDefinition,
  ProgressMeterLegacyProperties,
  SkeletonLoaderDefinition,
  SkeletonLoaderLegacyProperties,
} from './definitions';

const skeletonLoader = undrawn(SkeletonLoaderDefinition, {
  older: {
    record: SkeletonLoaderLegacyProperties,
    rules: { 'styleOverrides.height': { from: 'height' }, 'styleOverrides.width': { from: 'width' } },
  },
});

const progressMeter = undrawn(ProgressMeterDefinition, {
  older: {
    record: ProgressMeterLegacyProperties,
    rules: { progress: { from: 'percent', as: (percent: number) => percent / 100, wins: true } },
  },
});

export const components = {
  loadingDots: undrawn(LoadingDotsDefinition, { padding: 'no' }),
  skeletonLoader,
  skeleton: skeletonLoader,
  progressMeter,
  linearProgress: progressMeter,
  loadMore: undrawn(LoadMoreDefinition),
  circularProgressPavo: undrawn(CircularProgressPavoDefinition),
};
