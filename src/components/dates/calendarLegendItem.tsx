import { look } from '../../design/look';
import { CalendarLegendItemStyle, EventMarkerStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import layout from '../layout/layout.module.css';
import { Text } from '../text/Text';
import css from './calendarLegendItem.module.css';
import { CalendarLegendItemDefinition } from './definitions';
import { markerLook } from './useDayLooks';

/** Says what the colour of a day in the calendar above means. */
export const calendarLegendItem = component(
  CalendarLegendItemDefinition,
  ({ label, variant, styleOverrides: own = {} }, self) => {
    const style = useStyle(CalendarLegendItemStyle);
    const marker = markerLook(variant, useStyle(EventMarkerStyle), {
      height: own.markerHeight,
      width: own.markerWidth,
      color: own.markerColor,
    });
    const row = look({
      maxWidth: `min(${own.maxWidth ?? style.maxWidth}px, 100%)`,
      paddingBottom: style.bottomPadding,
      gap: style.labelLeftPadding,
    });
    const day = look({
      width: own.markerContainerWidth ?? style.markerContainerWidth,
      height: own.markerContainerHeight ?? style.markerContainerHeight,
      backgroundColor: own.markerContainerColor ?? style[`${variant}Color`],
    });
    return (
      <div {...self.root} className={`${layout.wide} ${css.item} ${row}`}>
        <div className={`${css.day} ${day}`}>
          <span className={marker} data-testid={self.part('event_marker')} />
        </div>
        <Text
          color={own.labelColor ?? style.labelColor}
          fontFamily={own.labelFontFamily ?? style.labelFontFamily}
          fontSize={own.labelFontSize ?? style.labelFontSize}
          fontWeight={own.labelFontWeight ?? style.labelFontWeight}
          lineHeight={own.labelLineHeight ?? style.labelLineHeight}
          testId={self.part('text')}
        >
          {label}
        </Text>
      </div>
    );
  },
  { padding: 'no' },
);
