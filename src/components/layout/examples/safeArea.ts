/*
 * Compares a `safeArea` that keeps its defaults with one that turns off top, left and right, so
 * that only the bottom still counts.
 */
import { type Examples, frame, node, text } from '../../../../sample-backend/nodes';

export const about = "Keeps its child away from the status bar, notches and the phone's own controls.";

export const examples: Examples = {
  'All sides': frame(node('safeArea', { child: text('Clear of status bar, notch and the bar at the bottom') })),
  'Only the bottom': frame(
    node('safeArea', { top: false, left: false, right: false, child: text('Clear of the bar at the bottom') }),
  ),
};
