import { type Examples, node } from '../../../../sample-backend/nodes';

const heart = (color: string) => node('icon', { iconName: 'heart', styleOverrides: { color, size: 32 } });

export const about = 'Stars for how good something was.';

export const examples: Examples = {
  'None yet': node('rating', { formId: 'driver', semanticLabel: 'Your driver' }, 'driver'),
  'Four of five, at least two': node('rating', { formId: 'taste', rating: 4, minRating: 2 }, 'taste'),
  'Other signs': node(
    'rating',
    {
      ...{ formId: 'love', rating: 2, itemCount: 3, styleOverrides: { spacing: 12 } },
      fullRating: heart('qx-color-semantic-error-basis'),
      emptyRating: heart('qx-color-interface-label-disabled'),
    },
    'love',
  ),
};
