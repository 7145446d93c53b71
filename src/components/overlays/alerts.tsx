import { component } from '../../engine/nodes/component';
import { Alert } from './Alert';
import { AlertsDefinition } from './definitions';

/** Apart from `Alert`, which every page's messages need. */
export const alerts = component(
  AlertsDefinition,
  ({ key, onClosePressed, onDismissStart, onDismissEnd, ...properties }, self) => (
    <Alert
      {...properties}
      onClosePressed={onClosePressed && (() => onClosePressed())}
      onDismissStart={() => onDismissStart?.()}
      onDismissEnd={(dismissed) => onDismissEnd?.({ dismissed: String(dismissed) })}
      testId={self.root['data-testid']}
    />
  ),
  { padding: 'no' },
);
