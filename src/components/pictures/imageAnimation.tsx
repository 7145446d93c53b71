import { component } from '../../engine/nodes/component';
import type { Trigger } from '../../engine/nodes/resolveProperties';
import { Animation, ImageAnimationDefinition } from './Animation';

export const imageAnimation = component(
  ImageAnimationDefinition,
  ({ onWarning, key, ...animation }, { root }) => (
    <Animation {...animation} onWarning={createWarningHandler(onWarning)} testId={root['data-testid']} />
  ),
  { padding: 'no' },
);

/** Returns a function that runs the action, and sends a warning to the backend as `error`. */
export function createWarningHandler(action: Trigger | undefined) {
  return (message: string) => action?.({ error: message }, message);
}
