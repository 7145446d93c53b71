/*
 * Sample legend items for a calendar, shown on their own and without the events that they would
 * explain.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Explains the colour of a day. Use it in the `legendList` of a calendar.';

/**
 * A caption can hold a list of nodes or a single one. The first item leaves out `variant`, so that
 * the list also covers an item without it.
 */
export const examples: Examples = {
  'Values of "variant"': [
    node('calendarLegendItem', { label: 'Free delivery' }),
    node('calendarLegendItem', { label: 'Fresh fish from the harbour', variant: 'state2' }),
    node('calendarLegendItem', { label: 'Your delivery', variant: 'selected' }),
  ],
  'Custom styles': node('calendarLegendItem', {
    label: 'Closed',
    styleOverrides: {
      markerContainerColor: 'qx-color-semantic-error-background',
      markerColor: 'qx-color-semantic-error-text',
      markerContainerHeight: 24,
      markerContainerWidth: 24,
      labelFontSize: 'qx-font-size-1',
    },
  }),
};
