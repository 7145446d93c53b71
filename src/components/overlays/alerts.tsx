import { AlertsStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { appText } from '../../platform/texts/appText';
import { AlertMessage, AlertsDefinition } from './AlertMessage';
import { SwipeToDismiss } from './SwipeToDismiss';

/** A message in a page document. Shoppers can swipe it away if it is dismissable and floats above the page. */
export const alerts = component(
  AlertsDefinition,
  ({ key, onDismissStart, onDismissEnd, ...properties }, self) => {
    const { dismissDirection } = useStyle(AlertsStyle);
    const alert = <AlertMessage {...properties} closeLabel={appText('dismiss')} testId={self.root['data-testid']} />;
    if (properties.variant === 'inline' || properties.dismissable !== 'on') return alert;
    return (
      <SwipeToDismiss
        direction={dismissDirection}
        onStart={onDismissStart}
        onEnd={(gone) => onDismissEnd?.({ dismissed: String(gone) })}
      >
        {alert}
      </SwipeToDismiss>
    );
  },
  { padding: 'no' },
);
