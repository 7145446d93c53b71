/*
 * Builds sample ratings, from one with default icons to one that brings its own.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/**
 * Full and empty hearts differ only in colour, so both have the same size.
 */
const heart = (color: string) => node('icon', { iconName: 'heart', styleOverrides: { color, size: 32 } });

export const about = 'A rating with stars.';

/**
 * The custom rating of 2 with an `itemCount` of 3 shows both kinds of heart.
 */
export const examples: Examples = {
  'No rating yet': node('rating', { formId: 'driver', semanticLabel: 'Your driver' }, 'driver'),
  'Four of five stars, with a minimum of two': node('rating', { formId: 'taste', rating: 4, minRating: 2 }, 'taste'),
  'Custom icons': node(
    'rating',
    {
      ...{ formId: 'love', rating: 2, itemCount: 3, styleOverrides: { spacing: 12 } },
      fullRating: heart('qx-color-semantic-error-basis'),
      emptyRating: heart('qx-color-interface-label-disabled'),
    },
    'love',
  ),
};
