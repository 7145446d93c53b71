import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Turns as long as something is loading.';

export const examples: Examples = {
  'Small to extra large': node('wrap', {
    spacing: 32,
    runSpacing: 16,
    crossAxisAlignment: 'center',
    children: [
      node('loadingSpinner', { size: 'small' }, 'small'),
      node('loadingSpinner', { size: 'medium' }, 'medium'),
      node('loadingSpinner', {}, 'large'),
      node('loadingSpinner', { size: 'xlarge' }, 'xlarge'),
    ],
  }),
  'With the picture': node('loadingSpinner', { image: 'on', size: 'xlarge' }, 'picture'),
  'On a dark ground': node('container', {
    color: 'qx-color-neutral-100',
    child: node('loadingSpinner', { scheme: 'onDark' }, 'dark'),
    padding: '16',
  }),
};
