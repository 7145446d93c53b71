/*
 * Builds samples of a number whose buttons change an entry in the page's state. The context holds
 * `count`, the quantifier reads it through `reactivePath`, and the actions write it back.
 */
import { type Examples, node, setEntry } from '../../../../sample-backend/nodes';

export const about =
  'A number with a minus and a plus button that run your own actions. The number only changes by itself when it is typed.';

const context = { id: 'guests', contextData: [{ path: 'count', value: 2 }] };
/**
 * The result of the calculation goes into `next`, and the reaction then stores it as `count`: with
 * 2 and "sum" that is 3. The name in `tempVarName` and in `[var:next]` must stay the same.
 */
const count = (operation: string) => ({
  type: 'internal',
  mathematicalReactions: [{ targetId: 'guests', path: 'count', operation, value: 1, tempVarName: 'next' }],
  reactions: [setEntry('guests', 'count', '[var:next]')],
});

const quantifier = (parameters: object) =>
  node('quantifier', {
    context,
    semanticLabel: 'Guests',
    value: { value: 2, reactivePath: 'count' },
    onMinusPressed: count('subtract'),
    onPlusPressed: count('sum'),
    onChanged: {
      type: 'internal',
      reactions: [setEntry('guests', 'count', '[var:system:inputResult]')],
    },
    ...parameters,
  });

export const examples: Examples = {
  'The buttons change a state of the page': [quantifier({}), quantifier({ size: 'medium' })],
  'With a disabled minus button': quantifier({ minusDisabled: true }),
  Disabled: quantifier({ disabled: true }),
};
