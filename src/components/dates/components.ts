/*
 * Maps node types to their components. `weekDayItem` and `weekDaySelectionBar` are second names
 * for the same components, used by older documents.
 */
import { calendar } from './Calendar';
import { calendarLegendItem } from './calendarLegendItem';
import { dateIndicator } from './dateIndicator';
import { dateIndicatorItem } from './dateIndicatorItem';
import { trayDatePicker } from './trayDatePicker';

export const components = {
  dateIndicatorItem,
  weekDayItem: dateIndicatorItem,
  dateIndicator,
  weekDaySelectionBar: dateIndicator,
  calendar,
  calendarLegendItem,
  trayDatePicker,
};
