import { cssClass } from '../../design/cssClass';
import { calendarVariant } from '../../design/inputEnumerations';
import { TrayDatePickerStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import { space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { normalizeTagOrUseDocumentLanguage } from '../../platform/normalizeTagOrUseDocumentLanguage';
import { listWithGapsOf, requiredOrNull } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { PressAreaIgnoringInnerButtons } from '../overlays/PressAreaIgnoringInnerButtons';
import { useTray } from '../overlays/useTray';
import { Calendar } from './Calendar';
import type { ChosenDays } from './chosenDays';
import { CalendarEvent, PavoCalendarStyleOverrides } from './definitions';
import { SelectedDayStepper } from './SelectedDayStepper';
import css from './trayDatePicker.module.css';
import { useCalendarState } from './useCalendarState';

const TrayDatePickerStyleOverrides = record('TrayDatePickerStyleOverrides', {
  calendarStyleOverrides: nested(PavoCalendarStyleOverrides)(),
  /** The space around the content of the tray. */
  trayPadding: bound.oneOf(space)(),
});

const TrayDatePickerDefinition = record('TrayDatePickerDefinition', {
  ...header,
  /** The node that opens the calendar when it is tapped. */
  child: requiredOrNull(bound.node()),
  /** The period that the calendar shows at a time: one month, or two weeks. */
  calendarVariant: bound.oneOf(calendarVariant)('month'),
  /** Shows the `legendList` below the calendar. */
  legendEnabled: bound.boolean(false),
  /** The language of the month and weekday names, such as "es-CO". Default: the language of the app. */
  locale: bound.text(),
  /**
   * The action that runs when a day is selected. The backend receives the day as `date`, such as
   * "2027-01-05T00:00:00.000Z". The tray stays open until the shopper or a response with `closePage` closes it.
   */
  onDaySelected: action(),
  /**
   * The action that runs when the first day of a range is selected, and again for the last day. The backend receives
   * `startDate`, and then also `endDate`.
   */
  onRangeSelected: action(),
  /** If true, shoppers select a range of days instead of a single day. */
  rangeEnabled: bound.boolean(false),
  /**
   * Nodes of the type "calendarLegendItem", which explain the colours of the events. They are only shown if
   * `legendEnabled` is true.
   */
  legendList: bound.nodes([]),
  /** Days to mark with a colour. */
  eventList: listWithGapsOf(CalendarEvent)([]),
  /** The first day that shoppers can select, such as "2027-01-04". Default: today. */
  firstDay: bound.text(),
  /** The last day that shoppers can select. Default: one year after today, or after `firstDay` if that is later. */
  lastDay: bound.text(),
  styleOverrides: nested(TrayDatePickerStyleOverrides)(),
});

const parameterNames = { day: 'date', start: 'startDate', end: 'endDate' };

/** Shows a node on the page. A tap on it opens a tray with a calendar. */
export const trayDatePicker = component(
  TrayDatePickerDefinition,
  (properties, self) => {
    const { child, rangeEnabled, locale, styleOverrides: overrides } = properties;
    const style = useStyle(TrayDatePickerStyle, overrides);
    const calendarState = useCalendarState(self, properties, parameterNames, () => tray.layer);
    const renderDayStepper = (which: keyof ChosenDays, name: string) => (
      <SelectedDayStepper
        calendarState={calendarState}
        which={which}
        language={normalizeTagOrUseDocumentLanguage(locale)}
        testId={self.partName(name)}
      />
    );
    const tray = useTray(self, {
      trayType: rangeEnabled ? 'closable' : 'fixedHeader',
      header: (
        <div className={`${css.inputs} ${cssClass({ paddingInlineEnd: style.singleSelectorRightPadding })}`}>
          {renderDayStepper('day', 'date_input_single_date')}
        </div>
      ),
      styleOverrides: { contentPadding: style.trayPadding, headerPadding: style.trayPadding },
      testId: self.partName('tray'),
    });
    const rangeClass = cssClass({
      gap: style.rangeSelectorsSpace,
      paddingTop: style.rangeSelectorTopPadding,
      paddingBottom: style.rangeSelectorBottomPadding,
    });
    return (
      <>
        <PressAreaIgnoringInnerButtons
          onPress={tray.open}
          testId={self.root['data-testid']}
          buttonTestId={self.partName('gesture_detector')}
        >
          <NodeView node={child} />
        </PressAreaIgnoringInnerButtons>
        {tray.draw(
          <>
            {rangeEnabled && (
              <div className={`${css.inputs} ${rangeClass}`}>
                {renderDayStepper('start', 'date_input_start_range')}
                {renderDayStepper('end', 'date_input_end_range')}
              </div>
            )}
            <Calendar
              calendarState={calendarState}
              variant={properties.calendarVariant}
              isRange={rangeEnabled}
              locale={locale}
              legend={properties.legendEnabled ? properties.legendList : []}
              styleOverrides={style.calendarStyleOverrides}
              testId={self.partName('calendar')}
            />
          </>,
        )}
      </>
    );
  },
  { padding: 'no' },
);
