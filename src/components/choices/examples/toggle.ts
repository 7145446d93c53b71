/*
 * Supplies a short description of the `toggle` node and sample nodes for it, keyed by a title that
 * says what each sample shows.
 */
import { type Examples, node, postAction } from '../../../../sample-backend/nodes';

export const about =
  'A switch that takes effect immediately, by running an action. It has no `formId`; use a "checkbox" in forms.';

/**
 * An entry is a single node, or an array where two states belong side by side. "Tell me about
 * offers" leaves out `value` to show the off state. The bell's action lists only `about`, because
 * the new state is sent in addition, as "value".
 */
export const examples: Examples = {
  'On and off': [
    node('toggle', { label: 'Tell me when the driver is near', value: true }, 'near'),
    node('toggle', { label: 'Tell me about offers' }, 'offers'),
  ],
  'Sends every change as "value"': node(
    'toggle',
    { label: 'Ring the bell', onChanged: postAction('/api/checkout/keep', { about: 'bell' }) },
    'bell',
  ),
  'With an error message': node(
    'toggle',
    { label: 'Pay with points', value: true, errorMessage: 'You need 200 points more' },
    'points',
  ),
  Disabled: [
    node('toggle', { label: 'Express', isDisabled: true }, 'express'),
    node('toggle', { label: 'Cool box', isDisabled: true, value: true }, 'cool'),
  ],
  'Custom styles': node(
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
