import { component } from '../../engine/nodes/component';
import { LoadingDots } from '../buttons/LoadingDots';
import { LoadingDotsDefinition } from './definitions';

export const loadingDots = component(
  LoadingDotsDefinition,
  ({ size, scheme, durationInMilliseconds, styleOverrides: own }, self) => (
    <LoadingDots
      size={size}
      scheme={scheme}
      milliseconds={durationInMilliseconds}
      highlight={scheme === 'onLight' ? own?.colorHighlightMono : own?.colorHighlightColorful}
      color={own?.colorNotHighlight}
      testId={self.root['data-testid']}
    />
  ),
  { padding: 'no' },
);
