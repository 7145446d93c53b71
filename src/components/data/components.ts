/*
 * Gathers the components for showing data in one map, by the names that nodes give as their
 * `type`.
 */
import { badge } from './badge';
import { badgeCategory } from './badgeCategory';
import { counter } from './Counter';
import { sectionEmptyState } from './sectionEmptyState';
import { step } from './step';
import { table } from './table';
import { tableCell } from './tableCell';
import { tableHeader } from './tableHeader';
import { tracker } from './tracker';
import { trackerLabel } from './trackerLabel';

/**
 * `tag` and `badge` are the same component, so a change to one changes both.
 */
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
