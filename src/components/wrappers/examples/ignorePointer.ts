import { type Examples, node, open } from '../../../../sample-backend/nodes';

export const about = 'Lets taps pass through its child.';

export const examples: Examples = {
  'Out of reach': node('ignorePointer', { child: node('button', { text: 'Pay', onTap: open('/cart') }) }),
  'Within reach': node('ignorePointer', {
    ignoring: false,
    child: node('button', { text: 'Pay', onTap: open('/cart') }),
  }),
};
