/*
 * Sample days outside a "dateIndicator", with fixed highlights: a tap on one of the first two
 * opens a page and sets no state.
 */
import { type Examples, horizontalSpace, node, openPageAction, row } from '../../../../sample-backend/nodes';

export const about =
  'One day of a "dateIndicator". A tap doesn\'t highlight the day by itself: let `dateItemHighlight` follow a state.';

/**
 * "on" is a constant here. To make the highlight change, pass an object with `value` and
 * `reactivePath`, as the items of the "dateIndicator" example do.
 */
export const examples: Examples = {
  'Normal and highlighted': row([
    node('dateIndicatorItem', { weekDay: 'Mon', day: 4, onTap: openPageAction('/offers?day=4') }),
    horizontalSpace(8),
    node('dateIndicatorItem', {
      weekDay: 'Tue',
      day: 5,
      dateItemHighlight: 'on',
      onTap: openPageAction('/offers?day=5'),
    }),
  ]),
  'Custom colours': node('dateIndicatorItem', {
    weekDay: 'Wed',
    day: 6,
    dateItemHighlight: 'on',
    semanticLabel: 'Wednesday, 6 January, your delivery',
    styleOverrides: {
      highlightColor: 'qx-color-semantic-success-background',
      fontColor: 'qx-color-semantic-success-text',
    },
  }),
};
