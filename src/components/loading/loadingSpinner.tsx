import { LoadingSpinnerStyle } from '../../design/styles/feedback';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { LoadingDots } from '../buttons/LoadingDots';
import { Picture } from '../pictures/Picture';
import { LoadingSpinnerDefinition } from './definitions';
import css from './loadingSpinner.module.css';

/** Three dots that take turns, under a bouncing picture when "image" is "on". */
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
            testId={self.part('animated_builder')}
          />
        )}
        <LoadingDots size={size} scheme={scheme} testId={self.part('loading')} />
      </span>
    );
  },
  { padding: 'no' },
);

const sizes = { small: 'smallSize', medium: 'mediumSize', large: 'largeSize', xlarge: 'xLargeSize' } as const;
