/*
 * Builds two sample range sliders that share one `onChanged` action.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A slider with two ends, for a range such as the lowest and the highest price.';

const onChanged = { type: 'internal' };

/**
 * The step size follows from the range and the number of steps: (100 - 0) / 20 = 5 for the prices
 * and (5 - 1) / 4 = 1 for the sizes. The initial values, such as 10 and 60, lie on these steps.
 */
export const examples: Examples = {
  'Prices in steps of five': node(
    'rangeSlider',
    {
      ...{ formId: 'price', semanticLabel: 'Price', min: 0, max: 100, steps: 20, onChanged },
      ...{ initialValue: { start: 10, end: 60 }, startLabel: 'From', endLabel: 'To', minLabel: '€0', maxLabel: '€100' },
    },
    'price',
  ),
  'Custom colours': node(
    'rangeSlider',
    {
      ...{ formId: 'size', min: 1, max: 5, steps: 4, initialValue: { start: 2, end: 4 }, onChanged },
      styleOverrides: {
        sliderDotColor: 'qx-color-semantic-info-basis',
        sliderActiveColor: 'qx-color-semantic-info-basis',
        sliderInactiveColor: 'qx-color-semantic-info-background',
      },
    },
    'size',
  ),
};
