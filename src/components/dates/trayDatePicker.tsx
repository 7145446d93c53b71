import { calendarVariant } from '../../design/enumerations';
import { look } from '../../design/look';
import { TrayDatePickerStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import { space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { languageOf } from '../../platform/language';
import { placesOf, present } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { useTray } from '../overlays/useTray';
import { WholePress } from '../overlays/WholePress';
import { Calendar } from './Calendar';
import type { Chosen } from './chosen';
import { DateInput } from './DateInput';
import { CalendarEvent, PavoCalendarStyleOverrides } from './definitions';
import css from './trayDatePicker.module.css';
import { useDays } from './useDays';

const TrayDatePickerStyleOverrides = record('TrayDatePickerStyleOverrides', {
  calendarStyleOverrides: nested(PavoCalendarStyleOverrides)(),
  trayPadding: bound.oneOf(space)(),
});

const TrayDatePickerDefinition = record('TrayDatePickerDefinition', {
  ...header,
  child: present(bound.node()),
  calendarVariant: bound.oneOf(calendarVariant)('month'),
  legendEnabled: bound.truth(false),
  locale: bound.text(),
  /** Gets "date": "2027-01-05T00:00:00.000Z". */
  onDaySelected: action(),
  /** Gets "startDate" for the first day, and with the last one "endDate", too. */
  onRangeSelected: action(),
  rangeEnabled: bound.truth(false),
  legendList: bound.nodes([]),
  eventList: placesOf(CalendarEvent)([]),
  /** "2027-01-04", or today when not given. Every day from then to the last can be chosen. */
  firstDay: bound.text(),
  lastDay: bound.text(),
  styleOverrides: nested(TrayDatePickerStyleOverrides)(),
});

const names = { day: 'date', start: 'startDate', end: 'endDate' };

/** Its child stands in the page, and a press on it opens a tray with a calendar. */
export const trayDatePicker = component(
  TrayDatePickerDefinition,
  (properties, self) => {
    const { child, rangeEnabled, locale, styleOverrides: own } = properties;
    const style = useStyle(TrayDatePickerStyle, own);
    const days = useDays(self, properties, names, () => tray.ground);
    const input = (which: keyof Chosen, name: string) => (
      <DateInput days={days} which={which} language={languageOf(locale)} testId={self.part(name)} />
    );
    const tray = useTray(self, {
      trayType: rangeEnabled ? 'closable' : 'fixedHeader',
      header: (
        <div className={`${css.inputs} ${look({ paddingInlineEnd: style.singleSelectorRightPadding })}`}>
          {input('day', 'date_input_single_date')}
        </div>
      ),
      styleOverrides: { contentPadding: style.trayPadding, headerPadding: style.trayPadding },
      testId: self.part('tray'),
    });
    const range = look({
      gap: style.rangeSelectorsSpace,
      paddingTop: style.rangeSelectorTopPadding,
      paddingBottom: style.rangeSelectorBottomPadding,
    });
    return (
      <>
        <WholePress onPress={tray.open} testId={self.root['data-testid']} buttonTestId={self.part('gesture_detector')}>
          <NodeView node={child} />
        </WholePress>
        {tray.draw(
          <>
            {rangeEnabled && (
              <div className={`${css.inputs} ${range}`}>
                {input('start', 'date_input_start_range')}
                {input('end', 'date_input_end_range')}
              </div>
            )}
            <Calendar
              days={days}
              variant={properties.calendarVariant}
              isRange={rangeEnabled}
              locale={locale}
              legend={properties.legendEnabled ? properties.legendList : []}
              styleOverrides={style.calendarStyleOverrides}
              testId={self.part('calendar')}
            />
          </>,
        )}
      </>
    );
  },
  { padding: 'no' },
);
