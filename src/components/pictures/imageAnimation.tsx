import { component } from '../../engine/nodes/component';
import type { Trigger } from '../../engine/nodes/resolveProperties';
import { Animation, ImageAnimationDefinition } from './Animation';

export const imageAnimation = component(
  ImageAnimationDefinition,
  ({ onWarning, key, ...animation }, { root }) => (
    <Animation {...animation} onWarning={actionToErrorHandler(onWarning)} testId={root['data-testid']} />
  ),
  { padding: 'no' },
);

export function actionToErrorHandler(action: Trigger | undefined) {
  return (message: string) => action?.({ error: message }, message);
}
