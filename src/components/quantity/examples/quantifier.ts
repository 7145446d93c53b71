import { type Examples, node, set } from '../../../../sample-backend/nodes';

export const about = 'A number whose buttons do what the document says. By itself it changes only when it is typed.';

const context = { id: 'guests', contextData: [{ path: 'count', value: 2 }] };
const count = (operation: string) => ({
  type: 'internal',
  mathematicalReactions: [{ targetId: 'guests', path: 'count', operation, value: 1, tempVarName: 'next' }],
  reactions: [set('guests', 'count', '[var:next]')],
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
      reactions: [set('guests', 'count', '[var:system:inputResult]')],
    },
    ...parameters,
  });

export const examples: Examples = {
  'The buttons count in the page’s state': [quantifier({}), quantifier({ size: 'medium' })],
  'Not below 2': quantifier({ minusDisabled: true }),
  Disabled: quantifier({ disabled: true }),
};
