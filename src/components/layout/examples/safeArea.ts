import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'Keeps its child clear of the status bar, notches and the phone’s own bar at the bottom.';

export const examples: Examples = {
  'All sides': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('safeArea', { child: text('Clear of status bar, notch and the bar at the bottom') }),
  }),
  'Only the bottom': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('safeArea', { top: false, left: false, right: false, child: text('Clear of the bar at the bottom') }),
  }),
};
