/*
 * Adds destructive samples to the groups shared with the other older button type, and passes
 * "light" as the `color` of the sample with older properties.
 */
import { type Examples, node, openPageAction, wrap } from '../../../../sample-backend/nodes';
import { olderExamplesOf } from './button';

export const about = 'The filled button of older documents. Use "button" in new ones.';

export const examples: Examples = {
  ...olderExamplesOf('flatButton', 'light'),
  Destructive: wrap([
    node('flatButton', { text: 'Empty basket', onTap: openPageAction('/cart'), destructive: true }),
    node('flatButton', { text: 'Empty basket', onTap: openPageAction('/cart'), destructive: true, disabled: true }),
  ]),
};
