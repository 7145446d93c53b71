import { loadingDotsScheme, onOff, smallToXlarge } from '../../design/enumerations';
import { LoadingSpinnerStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { LoadingDots } from '../buttons/LoadingDots';
import { Picture } from '../pictures/Picture';
import css from './loadingSpinner.module.css';

const LoadingSpinnerDefinition = record('LoadingSpinnerDefinition', {
  ...header,
  /** Whether the theme's loading image is shown above the dots. */
  image: bound.oneOf(onOff)('off'),
  size: bound.oneOf(smallToXlarge)('large'),
  /** Whether the background is dark or light. */
  scheme: bound.oneOf(loadingDotsScheme)('onLight'),
});

/** Three dots that light up in turn. If `image` is "on", there is a bouncing image above them. */
export const loadingSpinner = component(
  LoadingSpinnerDefinition,
  ({ image, size, scheme }, self) => {
    const style = useStyle(LoadingSpinnerStyle);
    const { width, height } = style[sizes[size]];
    return (
      <span {...self.root} className={css.spinner}>
        {image === 'on' && (
          <Picture
            path={style.imagePath}
            package={style.package}
            width={width}
            height={height}
            className={css.picture}
            testId={self.partName('animated_builder')}
          />
        )}
        <LoadingDots size={size} scheme={scheme} testId={self.partName('loading')} />
      </span>
    );
  },
  { padding: 'no' },
);

const sizes = { small: 'smallSize', medium: 'mediumSize', large: 'largeSize', xlarge: 'xLargeSize' } as const;
