/*
 * Draws the logo by composing the name of a theme field from the variant and the colour version,
 * and passing the path found there to `Picture`. For example, "icon" with "onColor" reads
 * `brandLogoOnColor` in a light theme.
 */
import { look } from '../../design/look';
import { BrandStyle } from '../../design/styles/pictures';
import { useStyle, useThemeMode } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { BrandDefinition } from './definitions';
import { Picture } from './Picture';

/** The shop's logo. A dark theme shows the version for dark grounds whatever "color" says. */
export const brand = component(BrandDefinition, ({ variant, color, size }, self) => {
  const style = useStyle(BrandStyle);
  const version = useThemeMode() === 'dark' ? 'OnDark' : versions[color];
  // A vertical logo is sized by its width, the other variants by their height. The side that isn't
  // given is set to "auto" below, so that it follows the picture's own proportions instead of the
  // default frame.
  const [height, verticalWidth] = sizes[size];
  const vertical = variant === 'vertical';
  return (
    <Picture
      path={style[`${forms[variant]}${version}`]}
      package={style.package}
      {...(vertical ? { width: style[verticalWidth] } : { height: style[height] })}
      className={look({ [vertical ? 'height' : 'width']: 'auto', aspectRatio: 'auto' })}
      testId={self.root['data-testid']}
    />
  );
});

const forms = { wordmark: 'brand', icon: 'brandLogo', vertical: 'verticalBrand' } as const;

const versions = { standard: 'Standard', onColor: 'OnColor', onDark: 'OnDark' } as const;

const sizes = {
  xsmall: ['xSmallSize', 'verticalXSmallWidth'],
  small: ['smallSize', 'verticalSmallWidth'],
  medium: ['mediumSize', 'verticalMediumWidth'],
  large: ['largeSize', 'verticalLargeWidth'],
  xlarge: ['xLargeSize', 'verticalXLargeWidth'],
} as const;
