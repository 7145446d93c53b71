import { randomUUID } from 'node:crypto';
import { saveFieldAction } from './addressForm';
import {
  availableDeliveryDays,
  availableDeliveryTimes,
  deliveryDayLabelsByStateValue,
  formatDayOrEnglishToday,
  isoDateToUtcMidnight,
  numberingSystem,
  toTimestampOrTodayKeyword,
} from './deliveryTimes';
import {
  bindToEntry,
  chosenValue,
  column,
  declareState,
  node,
  type PageNode,
  postAction,
  replaceSameNode,
  setEntry,
  setEntryAndCloseSheet,
  verticalSpace,
} from './nodes';
import { loadDeliveryDetailsWithAvailableTime, paymentLabels } from './orders';
import { listCard, listItem } from './parts';
import type { ShopRequest } from './shopRequest';

/** The form for the delivery day and time. */
export function deliveryTimeForm(request: ShopRequest): PageNode {
  const { date, time } = loadDeliveryDetailsWithAvailableTime(request);
  const label = formatDayOrEnglishToday(date, request.language);
  const dayTray = node(
    'tray',
    {
      trayType: 'fixedHeader',
      title: 'When shall we come?',
      child: listCard([chosenDayRow(request, label)]),
      content: deliveryCalendar(request, date),
    },
    'day',
  );
  return column([dayTray, verticalSpace(16), timeOptions(request, date)], {
    nodeId: 'delivery-time',
    // The page's state contains the selected day and time, so that the app can show a new choice before the backend has
    // responded.
    context: declareState('day', { date: toTimestampOrTodayKeyword(date), label, time }),
  });
}

function timeOptions(request: ShopRequest, date: string): PageNode {
  const times = Object.fromEntries(availableDeliveryTimes(date).map((time) => [time, time]));
  return radioGroup(request, 'time', times, {
    semanticLabel: 'When?',
    context: { id: 'day' },
    groupValue: bindToEntry('time', loadDeliveryDetailsWithAvailableTime(request).time),
    onChanged: { ...saveFieldAction(request, 'time'), reactions: [setEntry('day', 'time', chosenValue)] },
  });
}

/** A list row with the selected day. */
function chosenDayRow({ language }: ShopRequest, label: string): PageNode {
  // The app can't format dates. So the document contains one rule for each day that the shopper can select, with the
  // label to show for this day.
  const showLabelRules = [...deliveryDayLabelsByStateValue(language)].map(([stateValue, dayLabel]) => ({
    targetId: 'day',
    path: 'date',
    operation: 'eq',
    value: stateValue,
    whenTrue: { type: 'internal', reactions: [setEntry('day', 'label', dayLabel)] },
  }));
  return listItem({
    text: bindToEntry('label', label),
    context: { id: 'day' },
    stateObservers: [{ pathToListen: 'date', logicReactions: showLabelRules }],
    leadingIcon: { iconName: 'calendar', semanticLabel: 'Delivery day' },
    trailingIcon: { iconName: 'chevron_right' },
  });
}

function deliveryCalendar(request: ShopRequest, date: string): PageNode {
  const days = availableDeliveryDays();
  const [firstDay = ''] = days;
  const [lastDay = ''] = days.slice(-1);
  return node(
    'calendar',
    {
      firstDay,
      lastDay,
      variant: 'twoWeek',
      locale: `${request.language}-u-nu-${numberingSystem}`,
      ...storedDayMarkProperties(date),
      // The first day is in the page's state, because the condition in `showTimesOfChosenDay` can only compare the
      // chosen day with an entry of that state.
      context: declareState('calendar', { firstDay: isoDateToUtcMidnight(firstDay) }),
      onDaySelected: chooseDayAction(request, firstDay, lastDay),
    },
    // The random key makes each response replace the calendar with a new one. Otherwise the calendar would keep the day
    // that was tapped earlier, even if the shopper has since chosen another day on a different page.
    randomUUID(),
  );
}

/**
 * The action for a tap on a day in the calendar. The app shows the day with its delivery times and closes the calendar
 * at once, without waiting for the request that saves the day.
 */
function chooseDayAction(request: ShopRequest, firstDay: string, anyLaterDay: string) {
  const showDayAndCloseCalendar = setEntryAndCloseSheet('day', 'date', chosenValue);
  return {
    ...postAction(`${request.baseUrl}/api/cart/day`),
    reactions: showDayAndCloseCalendar.reactions,
    logicReactions: [showTimesOfChosenDay(request, firstDay, anyLaterDay), ...showDayAndCloseCalendar.logicReactions],
  };
}

/**
 * Makes the stored delivery day look selected. The calendar itself only marks days that were selected on this page, so
 * the stored day gets a calendar event, which is drawn as a background instead of a dot.
 */
function storedDayMarkProperties(date: string) {
  const withoutDot = { color: 'qx-color-interface-surface-clear' };
  return {
    eventList: [{ date, title: 'Delivery', variant: 'state1' }],
    styleOverrides: {
      state1DayCellStyleOverrides: {
        labelColor: 'qx-color-interface-foreground-label-primary',
        backgroundColor: 'qx-color-interface-label-primary',
      },
      state1EventMarkerStyleOverrides: withoutDot,
      selectedEventMarkerStyleOverrides: withoutDot,
    },
  };
}

/**
 * Shows the delivery times of the chosen day without waiting for the shop's response. If the times appeared later, they
 * would push down the buttons below them just when the shopper wants to tap.
 *
 * On the first day, some times may already be over. All later days have the same times, so `anyLaterDay` stands for
 * each of them.
 */
function showTimesOfChosenDay(request: ShopRequest, firstDay: string, anyLaterDay: string) {
  const showTimesOf = (day: string) => ({
    type: 'internal',
    partialUpdates: [replaceSameNode(timeOptions(request, day))],
  });
  return {
    // Compares the chosen day with the first day, which `deliveryCalendar` has stored in the page's state "calendar".
    targetId: 'calendar',
    path: 'firstDay',
    operation: 'eq',
    value: chosenValue,
    whenTrue: showTimesOf(firstDay),
    whenFalse: showTimesOf(anyLaterDay),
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
