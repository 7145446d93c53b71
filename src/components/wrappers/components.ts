import { flipper, flipperAction } from './flipper';
import { form } from './form';
import { openContainer } from './openContainer';
import { gestureDetector, ignorePointer, inkWell } from './press';
import { overlayStyle, theme } from './theme';
import { contentFragment, visibilityChanged } from './visibility';
import { widgetSelection } from './widgetSelection';

export const wrappersComponents = {
  flipper,
  flipperAction,
  inkWell,
  ignorePointer,
  form,
  openContainer,
  overlayStyle,
  gestureDetector,
  contentFragment,
  widgetSelection,
  visibilityChanged,
  theme,
};
