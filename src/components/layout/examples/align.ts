import { chip, type Examples, frame, node, row } from '../../../../sample-backend/nodes';

export const about = 'Places its child in the available space.';

const places = ['top', 'center', 'bottom'].flatMap((line) =>
  ['Left', 'Center', 'Right'].map((side) => (line + side === 'centerCenter' ? 'center' : line + side)),
);

export const examples: Examples = {
  ...Object.fromEntries(
    places.map((alignment) => [alignment, frame(node('align', { alignment, child: chip(alignment) }), { height: 72 })]),
  ),
  'Twice as wide and three times as high as the child': row([
    frame(node('align', { alignment: 'bottomRight', width: 2, height: 3, child: chip('Corner') })),
  ]),
};
