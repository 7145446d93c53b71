import { undrawn } from '../../engine/nodes/component';
import { older } from '../older';
import { counter } from './counterComponent';
import {
  BadgeCategoryDefinition,
  BadgeDefinition,
  BadgeLegacyProperties,
  BarChartDefinition,
  DonutChartDefinition,
  SectionEmptyStateDefinition,
  StepDefinition,
  TableCellDefinition,
  TableDefinition,
  TableHeaderDefinition,
  TrackerDefinition,
  TrackerLabelDefinition,
} from './definitions';

const badge = undrawn(BadgeDefinition, {
  older: {
    record: BadgeLegacyProperties,
    rules: { 'styleOverrides.fontColor': { from: 'textColor', as: older.color, wins: true } },
  },
});

export const components = {
  sectionEmptyState: undrawn(SectionEmptyStateDefinition),
  barChart: undrawn(BarChartDefinition),
  donutChart: undrawn(DonutChartDefinition),
  tracker: undrawn(TrackerDefinition),
  step: undrawn(StepDefinition),
  trackerLabel: undrawn(TrackerLabelDefinition),
  badge,
  tag: badge,
  badgeCategory: undrawn(BadgeCategoryDefinition),
  table: undrawn(TableDefinition),
  tableCell: undrawn(TableCellDefinition),
  tableHeader: undrawn(TableHeaderDefinition),
  counter,
};
