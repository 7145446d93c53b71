import { chip, type Examples, frame, node } from '../../../../sample-backend/nodes';

export const about = 'Places its child in the middle of the available space.';

export const examples: Examples = {
  'In a page': node('center', {
    child: chip('Middle'),
  }),
  'In a box with a fixed height': frame(
    node('center', {
      child: chip('Middle'),
    }),
    { height: 120 },
  ),
  'Twice as high as the child': frame(
    node('center', {
      heightFactor: 2,
      child: chip('Middle'),
    }),
  ),
};
