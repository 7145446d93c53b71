import { undrawn } from '../../engine/nodes/component';
import {
  CalendarDefinition,
  CalendarLegendItemDefinition,
  DateIndicatorDefinition,
  DateIndicatorItemDefinition,
  DateIndicatorItemLegacyProperties,
  DateIndicatorLegacyProperties,
  TrayDatePickerDefinition,
} from './definitions';

const dateIndicatorItem = undrawn(DateIndicatorItemDefinition, {
  older: {
    record: DateIndicatorItemLegacyProperties,
    rules: { dateItemHighlight: { first: [['hasItems', 'on']] } },
  },
});

const dateIndicator = undrawn(DateIndicatorDefinition, {
  older: { record: DateIndicatorLegacyProperties, rules: { children: { from: 'dates', wins: true } } },
});

export const components = {
  dateIndicatorItem,
  weekDayItem: dateIndicatorItem,
  dateIndicator,
  weekDaySelectionBar: dateIndicator,
  calendar: undrawn(CalendarDefinition),
  calendarLegendItem: undrawn(CalendarLegendItemDefinition, { padding: 'no' }),
  trayDatePicker: undrawn(TrayDatePickerDefinition, { padding: 'no' }),
};
