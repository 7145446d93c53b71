import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Numbers to scroll through. Once they are at rest, the one in the middle is chosen.';

export const examples: Examples = {
  'From top to bottom': node('scrollableQuantifier', { minCount: 1, maxCount: 12, initialCount: 4 }),
  'From side to side': node('scrollableQuantifier', {
    minCount: 1,
    initialCount: 2,
    styleOverrides: { scrollDirection: 'horizontal', width: 180, height: 64, viewportFraction: 0.3 },
  }),
  Disabled: node('scrollableQuantifier', { initialCount: 3, disabled: true }),
};
