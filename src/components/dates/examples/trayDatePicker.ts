/*
 * Sample documents for the calendar in a tray, each with a list item as the child that opens it.
 * The entries share the same limits and differ in what shoppers select and in the period shown.
 */
import { type Examples, node, postAction } from '../../../../sample-backend/nodes';

const opener = (words: string) =>
  node('listItem', { text: words, trailingIcon: { iconName: 'chevron_right' }, last: true });

const limits = { firstDay: '2027-01-04', lastDay: '2027-03-31' };

export const about =
  'Opens a calendar in a tray when its child is tapped. Two buttons in the tray change the selected day by one.';

/**
 * The period is called `calendarVariant` here, not `variant` as in the calendar itself. The event
 * on 13 January falls into the first two weeks, 3 to 16 January, so its colour and the legend
 * appear together.
 */
export const examples: Examples = {
  'One day': node(
    'trayDatePicker',
    { ...limits, child: opener('Choose a delivery day'), onDaySelected: postAction('/delivery') },
    'delivery_day',
  ),
  'A range of days': node(
    'trayDatePicker',
    { ...limits, child: opener('When are you away?'), rangeEnabled: true, onRangeSelected: postAction('/holidays') },
    'away',
  ),
  'Two weeks, with events': node(
    'trayDatePicker',
    {
      ...limits,
      child: opener('Choose a day of the next two weeks'),
      calendarVariant: 'twoWeek',
      legendEnabled: true,
      legendList: [node('calendarLegendItem', { label: 'Free delivery', variant: 'state2' })],
      eventList: [{ title: 'Free delivery', variant: 'state2', date: '2027-01-13' }],
      onDaySelected: postAction('/delivery'),
    },
    'soon',
  ),
};
