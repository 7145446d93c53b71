import { type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Places its child within the room that there is.';

export const examples: Examples = {
  topLeft: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 72,
    child: node('align', {
      alignment: 'topLeft',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('topLeft'),
      }),
    }),
  }),
  topCenter: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 72,
    child: node('align', {
      alignment: 'topCenter',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('topCenter'),
      }),
    }),
  }),
  topRight: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 72,
    child: node('align', {
      alignment: 'topRight',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('topRight'),
      }),
    }),
  }),
  centerLeft: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 72,
    child: node('align', {
      alignment: 'centerLeft',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('centerLeft'),
      }),
    }),
  }),
  center: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 72,
    child: node('align', {
      alignment: 'center',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('center'),
      }),
    }),
  }),
  centerRight: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 72,
    child: node('align', {
      alignment: 'centerRight',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('centerRight'),
      }),
    }),
  }),
  bottomLeft: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 72,
    child: node('align', {
      alignment: 'bottomLeft',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('bottomLeft'),
      }),
    }),
  }),
  bottomCenter: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 72,
    child: node('align', {
      alignment: 'bottomCenter',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('bottomCenter'),
      }),
    }),
  }),
  bottomRight: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 72,
    child: node('align', {
      alignment: 'bottomRight',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('bottomRight'),
      }),
    }),
  }),
  'Twice as wide and three times as high as its child': row([
    node('container', {
      padding: '8',
      decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
      child: node('align', {
        alignment: 'bottomRight',
        width: 2,
        height: 3,
        child: node('container', {
          padding: '12,6,12,6',
          decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
          child: text('Corner'),
        }),
      }),
    }),
  ]),
};
