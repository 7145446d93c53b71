/*
 * Sample documents for the calendar: `examples` pairs captions with nodes that each set it up in a
 * different way. The entries spread the same limits into their parameters, and two small helpers
 * build the events and the legend items. An event and its explanation are linked only by their
 * variant, so both must use the same one.
 */
import { type Examples, node, postAction } from '../../../../sample-backend/nodes';

/**
 * `variant` is a plain string, so the compiler accepts a misspelt one.
 */
const event = (date: string, title: string, variant: string) => ({ date, title, variant });
const explained = (label: string, variant: string) => node('calendarLegendItem', { label, variant });

/**
 * `useCalendarState` clamps the focused day to such limits: if today is before 4 January 2027 and
 * nothing is selected, the focus starts on that day.
 */
const january = { firstDay: '2027-01-04', lastDay: '2027-03-31' };

export const about =
  'A calendar in which shoppers select one day or a range of days. Days with events can have their own colours.';

/**
 * The earlier selection is an event in overridden "state1" colours, so another "state1" event
 * there would look selected too. Two-week periods start on a Sunday: the first runs from 3 to 16
 * January and contains the 7th.
 */
export const examples: Examples = {
  'One day, with events and a legend': node(
    'calendar',
    {
      ...january,
      semanticLabel: 'Delivery day',
      onDaySelected: postAction('/delivery'),
      eventList: [
        event('2027-01-08', 'Fresh fish from the harbour', 'state2'),
        event('2027-01-15', 'Fresh fish from the harbour', 'state2'),
        event('2027-01-20', 'Free delivery', 'state1'),
        event('2027-01-27', 'Free delivery', 'state1'),
      ],
      legendEnabled: true,
      legendList: [explained('Free delivery', 'state1'), explained('Fresh fish from the harbour', 'state2')],
    },
    'delivery',
  ),
  'With a day that was selected earlier': node(
    'calendar',
    {
      ...january,
      variant: 'twoWeek',
      onDaySelected: postAction('/delivery'),
      eventList: [event('2027-01-07', 'Chosen', 'state1')],
      styleOverrides: {
        state1DayCellStyleOverrides: {
          labelColor: 'qx-color-interface-foreground-label-primary',
          backgroundColor: 'qx-color-interface-label-primary',
        },
        state1EventMarkerStyleOverrides: { color: 'qx-color-interface-surface-clear' },
      },
    },
    'chosen',
  ),
  'A range': node('calendar', { ...january, rangeEnabled: true, onRangeSelected: postAction('/holidays') }, 'holidays'),
  'Two weeks': node(
    'calendar',
    { ...january, variant: 'twoWeek', onDaySelected: postAction('/delivery') },
    'fortnight',
  ),
  'In another language': node('calendar', { ...january, variant: 'twoWeek', locale: 'es-CO' }),
  'Custom styles': node('calendar', {
    ...january,
    variant: 'twoWeek',
    styleOverrides: {
      width: 280,
      rowHeight: 40,
      headerTitleFontSize: 'qx-font-size-3',
      daysOfWeekColor: 'qx-color-semantic-info-text',
      defaultStateDayCellStyleOverrides: { height: 36, width: 36, labelFontSize: 'qx-font-size-2' },
      secondaryDayCellStyleOverrides: { height: 36, width: 36, labelFontSize: 'qx-font-size-2' },
      selectedDayCellStyleOverrides: { height: 36, width: 36, backgroundColor: 'qx-color-semantic-info-basis' },
    },
  }),
};
