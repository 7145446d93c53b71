import { calendar } from './calendarComponent';
import { calendarLegendItem } from './calendarLegendItem';
import { dateIndicator, dateIndicatorItem } from './dateIndicator';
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
