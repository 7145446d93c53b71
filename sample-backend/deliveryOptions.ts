import { randomUUID } from 'node:crypto';
import { saveFieldAction } from './addressForm';
import {
  availableDeliveryDays,
  availableDeliveryTimes,
  dateToIsoTimestamp,
  formatDayOrToday,
  numberingSystem,
  selectableDays,
  toTimestampOrTodayText,
} from './deliveryTimes';
import { column, node, type PageNode, postAction, set, setEntryAndCloseSheet, verticalSpace } from './nodes';
import { loadDeliveryDetailsWithAvailableTime, paymentLabels } from './orders';
import { listCard } from './parts';
import type { ShopRequest } from './shopRequest';

/**
 * The form for the delivery day and time. The page's state "day" contains the selected values, so that the screen
 * changes at once, even if the response is slow.
 */
export function deliveryTimeForm(request: ShopRequest): PageNode {
  const { date, time } = loadDeliveryDetailsWithAvailableTime(request);
  const calendar = node(
    'tray',
    {
      trayType: 'fixedHeader',
      title: 'When shall we come?',
      child: listCard([chosenDayRow(request, date, time)]),
      content: deliveryCalendar(request, date),
    },
    'day',
  );
  return column([calendar, verticalSpace(16), timeOptions(request, date)], { nodeId: 'delivery-time' });
}

function timeOptions(request: ShopRequest, date: string): PageNode {
  const times = Object.fromEntries(availableDeliveryTimes(date).map((time) => [time, time]));
  const onChanged = {
    ...saveFieldAction(request, 'time'),
    reactions: [set('day', 'time', '[var:system:inputResult]')],
  };
  // The selected time comes from the page's state, so it stays selected when the day changes.
  const groupValue = { value: loadDeliveryDetailsWithAvailableTime(request).time, reactivePath: 'time' };
  return radioGroup(request, 'time', times, { semanticLabel: 'When?', groupValue, context: { id: 'day' }, onChanged });
}

/**
 * A list row with the selected day. Its label is bound to the page's state, so it changes before the response arrives.
 */
function chosenDayRow({ language }: ShopRequest, date: string, time: string): PageNode {
  const label = formatDayOrToday(date, language);
  // The app can't format dates, so it gets one rule for each day that the shopper can select.
  const showLabelRules = selectableDays(language).map((day) => ({
    targetId: 'day',
    path: 'date',
    operation: 'eq',
    value: day.stateValue,
    whenTrue: { type: 'internal', reactions: [set('day', 'label', day.label)] },
  }));
  const contextData = [
    { path: 'date', value: toTimestampOrTodayText(date) },
    { path: 'label', value: label },
    { path: 'time', value: time },
  ];
  return node('listItem', {
    text: { value: label, reactivePath: 'label' },
    context: { id: 'day', contextData },
    stateObservers: [{ pathToListen: 'date', logicReactions: showLabelRules }],
    leadingIcon: { iconName: 'calendar', semanticLabel: 'Delivery day' },
    trailingIcon: { iconName: 'chevron_right' },
    last: true,
  });
}

function deliveryCalendar(request: ShopRequest, date: string): PageNode {
  const days = availableDeliveryDays();
  const [firstDay = ''] = days;
  const [lastDay = ''] = days.slice(-1);
  const withoutDot = { color: 'qx-color-interface-surface-clear' };
  return node(
    'calendar',
    {
      firstDay,
      lastDay,
      variant: 'twoWeek',
      locale: `${request.language}-u-nu-${numberingSystem}`,
      // Marks the stored delivery day. The calendar itself only marks days that were selected on this page.
      eventList: [{ date, title: 'Delivery', variant: 'state1' }],
      styleOverrides: {
        state1DayCellStyleOverrides: {
          labelColor: 'qx-color-interface-foreground-label-primary',
          backgroundColor: 'qx-color-interface-label-primary',
        },
        state1EventMarkerStyleOverrides: withoutDot,
        selectedEventMarkerStyleOverrides: withoutDot,
      },
      ...storeDayAndShowItsTimes(request, firstDay, lastDay),
    },
    // A new key makes the calendar forget the selected day, because the delivery day may have been changed on another
    // page in the meantime.
    randomUUID(),
  );
}

/**
 * Returns the properties of the calendar that tell the app what to do when the shopper taps a day:
 * 1. Send the day to the shop.
 * 2. Store it in the page's state, and close the calendar.
 * 3. Show the delivery times of this day, without waiting for the shop's response. If the times came with the response,
 *    they would move the buttons below them under the shopper's finger.
 *
 * For the third step, the document must already contain the times of every day. Two lists are enough: today, some times
 * may be over, and all later days have the same times as the last day.
 */
function storeDayAndShowItsTimes(request: ShopRequest, firstDay: string, lastDay: string) {
  // In an action, the app replaces this text with the day that the shopper has tapped.
  const tappedDay = '[var:system:inputResult]';
  const showTimesOf = (day: string) => ({
    type: 'internal',
    partialUpdates: [{ targetNodeId: 'time', widget: timeOptions(request, day) }],
  });
  // The condition below asks whether the tapped day is the first one. A condition can only compare a value with an entry
  // of the page's state, so the first day becomes such an entry.
  const firstDayEntry = { path: 'first', value: dateToIsoTimestamp(firstDay) };
  const showTimesOfTappedDay = {
    targetId: 'calendar',
    path: firstDayEntry.path,
    operation: 'eq',
    value: tappedDay,
    whenTrue: showTimesOf(firstDay),
    whenFalse: showTimesOf(lastDay),
  };
  const { reactions, logicReactions } = setEntryAndCloseSheet('day', 'date', tappedDay);
  return {
    context: { id: 'calendar', contextData: [firstDayEntry] },
    onDaySelected: {
      ...postAction(`${request.origin}/api/cart/day`),
      reactions,
      logicReactions: [showTimesOfTappedDay, ...logicReactions],
    },
  };
}

export function paymentOptions(request: ShopRequest): PageNode {
  const { payment: groupValue } = loadDeliveryDetailsWithAvailableTime(request);
  return radioGroup(request, 'payment', paymentLabels, { semanticLabel: 'How do you pay?', groupValue });
}

function radioGroup(
  request: ShopRequest,
  formId: string,
  labels: Readonly<Record<string, string>>,
  parameters: object,
): PageNode {
  const radios = Object.entries(labels).map(([value, label]) => ({ key: value, value, label, selectedValue: '' }));
  return node(
    'radioGroup',
    { nodeId: formId, formId, radios, onChanged: saveFieldAction(request, formId), ...parameters },
    formId,
  );
}
