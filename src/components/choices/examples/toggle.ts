import { type Examples, node, send } from '../../../../sample-backend/nodes';

export const about = 'Switches something on or off at once, by its actions. In forms stands a "checkbox".';

export const examples: Examples = {
  'On and off': [
    node('toggle', { label: 'Tell me when the driver is near', value: true }, 'near'),
    node('toggle', { label: 'Tell me about offers' }, 'offers'),
  ],
  'Told at once, as "value"': node(
    'toggle',
    { label: 'Ring the bell', onChanged: send('/api/checkout/keep', { about: 'bell' }) },
    'bell',
  ),
  'Something is wrong': node(
    'toggle',
    { label: 'Pay with points', value: true, errorMessage: 'You need 200 points more' },
    'points',
  ),
  'Out of use': [
    node('toggle', { label: 'Express', isDisabled: true }, 'express'),
    node('toggle', { label: 'Cool box', isDisabled: true, value: true }, 'cool'),
  ],
  'Colours and letters of its own': node(
    'toggle',
    {
      label: 'Night delivery',
      value: true,
      styleOverrides: { activeColor: 'qx-color-semantic-info-basis', fontSize: 20, labelPaddingLeft: 8 },
    },
    'night',
  ),
  'Without a label': node('toggle', { semanticLabel: 'Gift' }, 'gift'),
};
