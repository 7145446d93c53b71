import { loadingDotsScheme, smallToXlarge } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { nested, record } from '../../records/record';
import { LoadingDots } from '../buttons/LoadingDots';

const LoadingDotsStyleOverrides = record('LoadingDotsStyleOverrides', {
  /** The colour of the highlighted dot if `scheme` is "onLight". */
  colorHighlightMono: bound.oneOf(color)(),
  /** The colour of the highlighted dot if `scheme` is "onDark". */
  colorHighlightColorful: bound.oneOf(color)(),
  /** The colour of the dots that aren't highlighted. */
  colorNotHighlight: bound.oneOf(color)(),
});

const LoadingDotsDefinition = record('LoadingDotsDefinition', {
  ...header,
  size: bound.oneOf(smallToXlarge)('large'),
  /** Whether the background is dark or light. */
  scheme: bound.oneOf(loadingDotsScheme)('onLight'),
  /** How long each dot is highlighted, in milliseconds. */
  durationInMilliseconds: bound.integer(200),
  styleOverrides: nested(LoadingDotsStyleOverrides)(),
});

export const loadingDots = component(
  LoadingDotsDefinition,
  ({ size, scheme, durationInMilliseconds, styleOverrides: overrides }, self) => (
    <LoadingDots
      size={size}
      scheme={scheme}
      dotDurationMs={durationInMilliseconds}
      highlight={scheme === 'onLight' ? overrides?.colorHighlightMono : overrides?.colorHighlightColorful}
      color={overrides?.colorNotHighlight}
      testId={self.root['data-testid']}
    />
  ),
  { padding: 'no' },
);
