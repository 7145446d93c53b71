import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'Children side by side, in as many lines as they need.';

export const examples: Examples = {
  'As many runs as it takes': node('wrap', {
    spacing: 8,
    runSpacing: 8,
    children: [
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Bakery'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Fruit and vegetables'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Cold drinks'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Sweets'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Household'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Pets'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Pharmacy'),
      }),
    ],
  }),
  'In the middle': node('wrap', {
    spacing: 8,
    runSpacing: 8,
    alignment: 'center',
    children: [
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Bakery'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Fruit and vegetables'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Cold drinks'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Sweets'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Household'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Pets'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Pharmacy'),
      }),
    ],
  }),
  'Spread, runs from the bottom': node('wrap', {
    runSpacing: 8,
    alignment: 'spaceBetween',
    verticalDirection: 'up',
    children: [
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Bakery'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Fruit and vegetables'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Cold drinks'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Sweets'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Household'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Pets'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Pharmacy'),
      }),
    ],
  }),
  'From right to left': node('wrap', {
    spacing: 8,
    runSpacing: 8,
    textDirection: 'rtl',
    children: [
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Bakery'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Fruit and vegetables'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Cold drinks'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Sweets'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Household'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Pets'),
      }),
      node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Pharmacy'),
      }),
    ],
  }),
  'Downwards in a box of a fixed height': node('sizedBox', {
    height: 120,
    child: node('wrap', {
      direction: 'vertical',
      spacing: 8,
      runSpacing: 16,
      children: [
        node('container', {
          padding: '12,6,12,6',
          decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
          child: text('1'),
        }),
        node('container', {
          padding: '12,6,12,6',
          decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
          child: text('2'),
        }),
        node('container', {
          padding: '12,6,12,6',
          decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
          child: text('3'),
        }),
        node('container', {
          padding: '12,6,12,6',
          decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
          child: text('4'),
        }),
        node('container', {
          padding: '12,6,12,6',
          decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
          child: text('5'),
        }),
      ],
    }),
  }),
};
