/*
 * Defines default styles for a calendar and its day cells, markers and legend, and for date inputs
 * and a date picker in a tray. Override records, private to this module, list the same kinds of
 * fields without default values. CalendarStyle nests the cell and marker overrides once per state,
 * and TrayDatePickerStyle nests a set of overrides for the whole calendar, which in turn nests
 * those same two. A field that should be adjustable from the tray therefore has to exist in the
 * override record as well as in the style.
 */
import { real, text } from '../../records/codecs';
import { nested, type RecordOf } from '../../records/record';
import { iconFontFamily } from '../enumerations';
import { color, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../tokens';
import { durationMs, lazyStyleRecord, nestedWithDefaults } from '../values';

/**
 * The builders are called without a value, so no default is given here. One label color and one
 * background color are enough, because CalendarStyle holds a separate copy of this record for each
 * cell state. Paddings are not listed and so can't be overridden per state.
 */
const CalendarDayCellStyleOverrides = lazyStyleRecord('PCalendarDayCellStyleOverrides', () => ({
  height: real(),
  width: real(),
  labelFontFamily: fontFamily(),
  labelFontSize: fontSize(),
  labelFontWeight: fontWeight(),
  labelColor: color(),
  labelLineHeight: lineHeight(),
  backgroundColor: color(),
}));

/**
 * Covers size and color only; the padding and corner radius of EventMarkerStyle have no
 * counterpart here.
 */
const EventMarkerStyleOverrides = lazyStyleRecord('PEventMarkerStyleOverrides', () => ({
  height: real(),
  width: real(),
  color: color(),
}));

/**
 * Mirrors the fields of CalendarStyle except dateBoundaryInterval, which a tray can't override as
 * a result. When adding a field to CalendarStyle, add it here without a value if the tray should
 * be able to change it.
 */
const CalendarStyleOverrides = lazyStyleRecord('PCalendarStyleOverrides', () => ({
  selectedEventMarkerStyleOverrides: nested(EventMarkerStyleOverrides)(),
  state1EventMarkerStyleOverrides: nested(EventMarkerStyleOverrides)(),
  state2EventMarkerStyleOverrides: nested(EventMarkerStyleOverrides)(),
  defaultStateDayCellStyleOverrides: nested(CalendarDayCellStyleOverrides)(),
  secondaryDayCellStyleOverrides: nested(CalendarDayCellStyleOverrides)(),
  selectedDayCellStyleOverrides: nested(CalendarDayCellStyleOverrides)(),
  currentDayCellStyleOverrides: nested(CalendarDayCellStyleOverrides)(),
  state1DayCellStyleOverrides: nested(CalendarDayCellStyleOverrides)(),
  state2DayCellStyleOverrides: nested(CalendarDayCellStyleOverrides)(),
  marginBottom: space(),
  width: real(),
  rowHeight: real(),
  daysOfWeekHeight: real(),
  headerWidth: real(),
  headerTitleFontFamily: fontFamily(),
  headerTitleFontSize: fontSize(),
  headerTitleFontWeight: fontWeight(),
  headerTitleLineHeight: lineHeight(),
  headerTitleColor: color(),
  daysOfWeekFontFamily: fontFamily(),
  daysOfWeekFontSize: fontSize(),
  daysOfWeekFontWeight: fontWeight(),
  daysOfWeekLineHeight: lineHeight(),
  daysOfWeekColor: color(),
  headerMarginBottomMonth: space(),
  headerMarginBottomTwoWeek: space(),
}));

/**
 * The nested records are built with nestedWithDefaults, whereas CalendarStyleOverrides uses nested
 * with no value. rowHeight repeats the cell height of 45 from CalendarDayCellStyle, so change them
 * together or cells and rows stop matching. dateBoundaryInterval is 365 × 24 × 60 × 60 × 1000 =
 * 31536000000 ms, exactly 365 days, which is a day short of a span that includes 29 February. The
 * value is beyond the 32-bit integer range, so avoid bitwise operations and timer delays with it.
 */
export const CalendarStyle = lazyStyleRecord('PCalendarStyle', () => ({
  selectedEventMarkerStyleOverrides: nestedWithDefaults(EventMarkerStyleOverrides),
  state1EventMarkerStyleOverrides: nestedWithDefaults(EventMarkerStyleOverrides),
  state2EventMarkerStyleOverrides: nestedWithDefaults(EventMarkerStyleOverrides),
  defaultStateDayCellStyleOverrides: nestedWithDefaults(CalendarDayCellStyleOverrides),
  secondaryDayCellStyleOverrides: nestedWithDefaults(CalendarDayCellStyleOverrides),
  selectedDayCellStyleOverrides: nestedWithDefaults(CalendarDayCellStyleOverrides),
  currentDayCellStyleOverrides: nestedWithDefaults(CalendarDayCellStyleOverrides),
  state1DayCellStyleOverrides: nestedWithDefaults(CalendarDayCellStyleOverrides),
  state2DayCellStyleOverrides: nestedWithDefaults(CalendarDayCellStyleOverrides),
  marginBottom: space('qx-space-8'),
  width: real(314),
  rowHeight: real(45),
  daysOfWeekHeight: real(45),
  headerWidth: real(232),
  headerTitleFontFamily: fontFamily('qx-font-family-paragraph'),
  headerTitleFontSize: fontSize('qx-font-size-5'),
  headerTitleFontWeight: fontWeight('qx-font-weight-semibold'),
  headerTitleLineHeight: lineHeight('qx-font-line-height-6'),
  headerTitleColor: color('qx-color-interface-label-primary'),
  daysOfWeekFontFamily: fontFamily('qx-font-family-paragraph'),
  daysOfWeekFontSize: fontSize('qx-font-size-2'),
  daysOfWeekFontWeight: fontWeight('qx-font-weight-semibold'),
  daysOfWeekLineHeight: lineHeight('qx-font-line-height-5'),
  daysOfWeekColor: color('qx-color-interface-label-secondary'),
  headerMarginBottomMonth: space('qx-space-05'),
  headerMarginBottomTwoWeek: space('qx-space-1'),
  dateBoundaryInterval: durationMs(31536000000),
}));
export type CalendarStyle = RecordOf<typeof CalendarStyle>;

/**
 * Four states (default, current, state1 and state2) share one label color and are told apart by
 * background. The secondary state keeps the clear background and changes the label instead. The
 * selected state changes both, using the primary label color as its background, so its label needs
 * a color that contrasts with that.
 */
export const CalendarDayCellStyle = lazyStyleRecord('PCalendarDayCellStyle', () => ({
  height: real(45),
  width: real(45),
  paddingRight: space('qx-space-2'),
  paddingLeft: space('qx-space-2'),
  paddingTop: space('qx-space-2'),
  paddingBottom: space('qx-space-1'),
  labelFontFamily: fontFamily('qx-font-family-paragraph'),
  labelFontSize: fontSize('qx-font-size-3'),
  labelFontWeight: fontWeight('qx-font-weight-normal'),
  labelLineHeight: lineHeight('qx-font-line-height-5'),
  defaultStateLabelColor: color('qx-color-interface-label-primary'),
  currentLabelColor: color('qx-color-interface-label-primary'),
  state1LabelColor: color('qx-color-interface-label-primary'),
  state2LabelColor: color('qx-color-interface-label-primary'),
  secondaryLabelColor: color('qx-color-interface-label-secondary'),
  selectedLabelColor: color('qx-color-interface-foreground-label-primary'),
  defaultStateBackgroundColor: color('qx-color-interface-surface-clear'),
  currentBackgroundColor: color('qx-color-interface-surface-secondary'),
  state1BackgroundColor: color('qx-color-neutral-20'),
  state2BackgroundColor: color('qx-color-brand-accent-cold-background'),
  secondaryBackgroundColor: color('qx-color-interface-surface-clear'),
  selectedBackgroundColor: color('qx-color-interface-label-primary'),
}));
export type CalendarDayCellStyle = RecordOf<typeof CalendarDayCellStyle>;

/**
 * Equal width and height with a full radius give a round dot; unequal sizes would stretch it.
 * selectedColor matches the selected label color of the day cell, which keeps the dot visible on
 * the dark or light selected background alike.
 */
export const EventMarkerStyle = lazyStyleRecord('PEventMarkerStyle', () => ({
  height: real(6),
  width: real(6),
  state1Color: color('qx-color-interface-label-primary'),
  state2Color: color('qx-color-brand-accent-cold-text'),
  selectedColor: color('qx-color-interface-foreground-label-primary'),
  padding: space('qx-space-1'),
  cornerRadius: radius('qx-radius-full'),
}));
export type EventMarkerStyle = RecordOf<typeof EventMarkerStyle>;

/**
 * The three colors repeat the state1, state2 and selected backgrounds of CalendarDayCellStyle.
 * Change them together, or the legend will explain colors that the calendar does not show.
 * maxWidth likewise repeats the calendar width of 314.
 */
export const CalendarLegendItemStyle = lazyStyleRecord('PCalendarLegendItemStyle', () => ({
  maxWidth: real(314),
  /** Has no effect. */
  markerHeight: real(8),
  /** Has no effect. */
  markerWidth: real(8),
  markerContainerHeight: real(32),
  markerContainerWidth: real(32),
  bottomPadding: space('qx-space-2'),
  state1Color: color('qx-color-neutral-20'),
  state2Color: color('qx-color-brand-accent-cold-background'),
  selectedColor: color('qx-color-interface-label-primary'),
  labelLeftPadding: space('qx-space-2'),
  labelFontFamily: fontFamily('qx-font-family-paragraph'),
  labelFontSize: fontSize('qx-font-size-2'),
  labelFontWeight: fontWeight('qx-font-weight-normal'),
  labelLineHeight: lineHeight('qx-font-line-height-5'),
  labelColor: color('qx-color-interface-label-primary'),
}));
export type CalendarLegendItemStyle = RecordOf<typeof CalendarLegendItemStyle>;

/**
 * Sizes here are plain numbers, so changes to the spacing or radius tokens don't reach them.
 * Highlighting changes both weight and background; the font color is shared and has to stay
 * readable on either background.
 */
export const DateIndicatorItemStyle = lazyStyleRecord('PDateIndicatorItemStyle', () => ({
  fontSize: fontSize('qx-font-size-2'),
  fontWeightHighlighted: fontWeight('qx-font-weight-medium'),
  fontWeightNormal: fontWeight('qx-font-weight-normal'),
  fontColor: color('qx-color-neutral-100'),
  backgroundColorNormal: color('qx-color-interface-surface-clear'),
  backgroundColorHighlighted: color('qx-color-brand-primary-basis'),
  outerSpacing: real(8),
  innerSpacing: real(4),
  cornerRadius: real(16),
  minWidth: real(34),
}));
export type DateIndicatorItemStyle = RecordOf<typeof DateIndicatorItemStyle>;

/**
 * iconSize comes from the spacing scale, while the box around the icon is a fixed 20. A larger
 * qx-space-4 could therefore outgrow the box.
 */
export const DateInputStyle = lazyStyleRecord('PDateInputStyle', () => ({
  iconButtonBoxSize: real(20),
  iconSize: space('qx-space-4'),
  contentPadding: space('qx-space-4'),
  decrementIconName: text('chevron_left'),
  decrementIconFontFamily: iconFontFamily('PavoIcons'),
  incrementIconName: text('chevron_right'),
  incrementIconFontFamily: iconFontFamily('PavoIcons'),
  rightPadding: space('qx-space-1'),
}));
export type DateInputStyle = RecordOf<typeof DateInputStyle>;

/**
 * Paddings are split between the single and the range selector, so one mode can be adjusted
 * without the other. Calendar changes go through the nested overrides.
 */
export const TrayDatePickerStyle = lazyStyleRecord('PTrayDatePickerStyle', () => ({
  singleSelectorRightPadding: space('qx-space-4'),
  rangeSelectorTopPadding: space('qx-space-4'),
  rangeSelectorBottomPadding: space('qx-space-6'),
  rangeSelectorsSpace: space('qx-space-2'),
  trayPadding: space('qx-space-6'),
  calendarStyleOverrides: nestedWithDefaults(CalendarStyleOverrides),
}));
export type TrayDatePickerStyle = RecordOf<typeof TrayDatePickerStyle>;
