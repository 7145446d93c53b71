import { component } from '../../engine/nodes/component';
import type { Trigger } from '../../engine/nodes/resolveProperties';
import { Animation, ImageAnimationDefinition } from './Animation';

export const imageAnimation = component(
  ImageAnimationDefinition,
  ({ onWarning, key, ...animation }, { root }) => (
    <Animation {...animation} onWarning={createErrorHandlerForAction(onWarning)} testId={root['data-testid']} />
  ),
  { padding: 'no' },
);

export function createErrorHandlerForAction(action: Trigger | undefined) {
  return (message: string) => action?.({ error: message }, message);
}
