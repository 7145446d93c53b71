import { component } from '../../engine/nodes/component';
import { Calendar } from './Calendar';
import { CalendarDefinition } from './definitions';
import { useDays } from './useDays';

const names = { day: 'selectedDay', start: 'startRange', end: 'endRange' };

/** Days to choose from: one, or the first and the last one of a range. */
export const calendar = component(CalendarDefinition, (properties, self) => (
  <Calendar
    days={useDays('calendar', self, properties, names)}
    variant={properties.variant}
    isRange={properties.rangeEnabled}
    locale={properties.locale}
    legend={properties.legendEnabled ? properties.legendList : []}
    styleOverrides={properties.styleOverrides}
    label={properties.semanticLabel}
    testId={self.root['data-testid']}
  />
));
