import { type Examples, node, setEntry } from '../../../../sample-backend/nodes';

const days = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

/**
 * A day that is highlighted while its entry in the page's state is "on". A tap sets this entry to "on", and those of
 * the other days to "off".
 */
const item = (weekDay: string, index: number) =>
  node('dateIndicatorItem', {
    weekDay,
    day: 4 + index,
    dateItemHighlight: { value: index === 0 ? 'on' : 'off', reactivePath: `day${index}` },
    context: {
      id: 'week',
      contextData: days.map((_, other) => ({ path: `day${other}`, value: other === 0 ? 'on' : 'off' })),
    },
    onTap: {
      type: 'internal',
      reactions: days.map((_, other) => setEntry('week', `day${other}`, other === index ? 'on' : 'off')),
    },
  });

export const about = "A row of days, such as a week. If the days don't fit on the screen, the row scrolls.";

export const examples: Examples = {
  'A week in which one day can be selected': node('dateIndicator', {
    semanticLabel: 'Delivery day',
    children: days.map(item),
  }),
  'An older document': node('weekDaySelectionBar', {
    selectedIndex: 1,
    dates: [
      { type: 'weekDayItem', parameters: { weekDayShort: 'Mo', day: 4 } },
      { type: 'weekDayItem', parameters: { weekDayShort: 'Tu', day: 5, hasItems: true } },
      { type: 'weekDayItem', parameters: { weekDayShort: 'We', day: 6 } },
    ],
  }),
};
