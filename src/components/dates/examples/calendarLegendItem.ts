import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Says what the colour of a day means. It stands in the "legendList" of a calendar.';

export const examples: Examples = {
  'The variants': [
    node('calendarLegendItem', { label: 'Free delivery' }),
    node('calendarLegendItem', { label: 'Fresh fish from the harbour', variant: 'state2' }),
    node('calendarLegendItem', { label: 'Your delivery', variant: 'selected' }),
  ],
  'Colours and measures of its own': node('calendarLegendItem', {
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
