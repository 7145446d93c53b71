import { badge } from './badge';
import { badgeCategory } from './badgeCategory';
import { counter } from './counterComponent';
import { sectionEmptyState } from './sectionEmptyState';
import { step, trackerLabel } from './step';
import { table } from './table';
import { tableCell, tableHeader } from './tableCell';
import { tracker } from './tracker';

export const components = {
  sectionEmptyState,
  tracker,
  step,
  trackerLabel,
  badge,
  tag: badge,
  badgeCategory,
  table,
  tableCell,
  tableHeader,
  counter,
};
