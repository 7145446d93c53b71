/*
 * Makes the animation player available as a node of its own, and provides the helper that reports
 * player warnings to a document's action.
 */
import { component } from '../../engine/nodes/component';
import type { Trigger } from '../../engine/nodes/resolveProperties';
import { Animation, ImageAnimationDefinition } from './Animation';

/**
 * "key" is taken out so that it isn't spread into the props.
 */
export const imageAnimation = component(
  ImageAnimationDefinition,
  ({ onWarning, key, ...animation }, { root }) => (
    <Animation
      {...animation}
      onWarning={(warning) => runActionWithErrorParameter(onWarning, warning)}
      testId={root['data-testid']}
    />
  ),
  { padding: 'no' },
);

/** The backend receives the warning as `error`. */
export function runActionWithErrorParameter(action: Trigger | undefined, warning: string): void {
  // Does nothing without an action.
  action?.({ error: warning }, warning);
}
