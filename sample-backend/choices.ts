import { randomUUID } from 'node:crypto';
import { keepChoice } from './address';
import type { Call } from './call';
import {
  dayLine,
  deliveryDays,
  deliveryTimes,
  numberingSystem,
  readDay,
  tappedDay,
  writeDay,
  writtenDays,
} from './deliveryTimes';
import { choose, column, node, type PageNode, send, set, space } from './nodes';
import { deliveryOf, payments } from './orders';
import { list } from './parts';

/**
 * The day, which opens a calendar with those to come, and its times. What is chosen stands in the page's state "day", so the
 * screen follows each tap at once, however late the shop answers.
 */
export function deliveryTime(call: Call): PageNode {
  const { date, time } = deliveryOf(call);
  const calendar = node(
    'tray',
    {
      trayType: 'fixedHeader',
      title: 'When shall we come?',
      child: list([chosenDay(call, date, time)]),
      content: daysToChoose(call, date),
    },
    'day',
  );
  return column([calendar, space(16), timesOf(call, date)], { nodeId: 'delivery-time' });
}

function timesOf(call: Call, date: string): PageNode {
  const times = Object.fromEntries(deliveryTimes(date).map((offered) => [offered, offered]));
  const onChanged = { ...keepChoice(call, 'time'), reactions: [set('day', 'time', '[var:system:inputResult]')] };
  // The one that is chosen stays when the day changes.
  const groupValue = { value: deliveryOf(call).time, reactivePath: 'time' };
  return choice(call, 'time', times, { semanticLabel: 'When?', groupValue, context: { id: 'day' }, onChanged });
}

function chosenDay({ language }: Call, date: string, time: string): PageNode {
  const label = dayLine(date, language);
  return node('listItem', {
    text: { value: label, reactivePath: 'label' },
    context: {
      id: 'day',
      contextData: [
        { path: 'date', value: writeDay(date) },
        { path: 'label', value: label },
        { path: 'time', value: time },
      ],
    },
    stateObservers: [
      {
        pathToListen: 'date',
        logicReactions: writtenDays().map((day) => ({
          targetId: 'day',
          path: 'date',
          operation: 'eq',
          value: day,
          whenTrue: { type: 'internal', reactions: [set('day', 'label', dayLine(readDay(day), language))] },
        })),
      },
    ],
    leadingIcon: { iconName: 'calendar', semanticLabel: 'Delivery day' },
    trailingIcon: { iconName: 'chevron_right' },
    last: true,
  });
}

function daysToChoose(call: Call, date: string): PageNode {
  const { origin, language } = call;
  const days = deliveryDays();
  const [first = ''] = days;
  const [latest = ''] = days.slice(-1);
  const withoutDot = { color: 'qx-color-interface-surface-clear' };
  const { reactions, logicReactions } = choose('day', 'date', '[var:system:inputResult]');
  const showTimes = (day: string) => ({
    type: 'internal',
    partialUpdates: [{ targetNodeId: 'time', widget: timesOf(call, day) }],
  });
  return node(
    'calendar',
    {
      context: { id: 'calendar', contextData: [{ path: 'first', value: tappedDay(first) }] },
      firstDay: first,
      lastDay: latest,
      variant: 'twoWeek',
      locale: `${language}-u-nu-${numberingSystem}`,
      // The calendar itself knows only what was tapped on this page.
      eventList: [{ date, title: 'Delivery', variant: 'state1' }],
      styleOverrides: {
        state1DayCellStyleOverrides: {
          labelColor: 'qx-color-interface-foreground-label-primary',
          backgroundColor: 'qx-color-interface-label-primary',
        },
        state1EventMarkerStyleOverrides: withoutDot,
        selectedEventMarkerStyleOverrides: withoutDot,
      },
      onDaySelected: {
        ...send(`${origin}/api/cart/day`),
        reactions,
        // So nothing moves under a finger when the shop answers: only today, the first, may have other times than all others.
        logicReactions: [
          {
            targetId: 'calendar',
            path: 'first',
            operation: 'eq',
            value: '[var:system:inputResult]',
            whenTrue: showTimes(first),
            whenFalse: showTimes(latest),
          },
          ...logicReactions,
        ],
      },
    },
    // With another key it forgets the last tap: the day may have changed elsewhere since.
    randomUUID(),
  );
}

export function paying(call: Call): PageNode {
  const { payment: groupValue } = deliveryOf(call);
  return choice(call, 'payment', payments, { semanticLabel: 'How do you pay?', groupValue });
}

function choice(call: Call, formId: string, labels: Readonly<Record<string, string>>, more: object): PageNode {
  const radios = Object.entries(labels).map(([value, label]) => ({ key: value, value, label, selectedValue: '' }));
  return node('radioGroup', { nodeId: formId, formId, radios, onChanged: keepChoice(call, formId), ...more }, formId);
}
