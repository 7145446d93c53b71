import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { brandSize, brandVariant } from '../../design/enumerations';
import { BrandStyle } from '../../design/styles/pictures';
import { useStyle, useThemeMode } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { Props } from '../../engine/nodes/resolveProperties';
import { oneOf } from '../../records/codecs';
import { record } from '../../records/record';
import { Picture } from './Picture';

const BrandDefinition = record('BrandDefinition', {
  ...header,
  /** "wordmark" is the name of the shop, "icon" only the symbol, and "vertical" the symbol above the name. */
  variant: bound.oneOf(brandVariant)('wordmark'),
  /**
   * The version of the logo: "onColor" for a coloured background, "onDark" for a dark one. In dark mode, the "onDark"
   * version is always shown.
   */
  color: bound.oneOf(oneOf(['standard', 'onColor', 'onDark']))('standard'),
  size: bound.oneOf(brandSize)('medium'),
});

type BrandProps = Props<typeof BrandDefinition, CodeProps>;

interface CodeProps {
  /** Whether the background of the logo keeps its colour in dark mode. If so, the logo also keeps its colours. */
  readonly hasFixedBackground?: boolean | undefined;
}

/** The shop's logo. In dark mode the version for dark backgrounds is shown, unless `hasFixedBackground` is true. */
export function Brand(props: BrandProps): ReactNode {
  const { variant = 'wordmark', color = 'standard', size = 'medium', hasFixedBackground = false, testId } = props;
  const style = useStyle(BrandStyle);
  const version = useThemeMode() === 'dark' && !hasFixedBackground ? 'onDark' : color;
  const sizeKeys = sizeStyles[size];
  const isVertical = variant === 'vertical';
  // The theme sets only the width or only the height of the logo. The other one follows from the picture's aspect
  // ratio.
  const themeSide = isVertical ? { width: style[sizeKeys.verticalWidth] } : { height: style[sizeKeys.height] };
  const otherSide = isVertical ? { height: 'auto' } : { width: 'auto' };
  return (
    <Picture
      path={style[logoStyles[variant][version]]}
      package={style.package}
      {...themeSide}
      className={cssClass({ ...otherSide, aspectRatio: 'auto' })}
      testId={testId}
    />
  );
}

export const brand = component(BrandDefinition, ({ key, ...properties }, self) => (
  <Brand {...properties} testId={self.root['data-testid']} />
));

/** The theme's properties for each version of the logo. */
const logoStyles = {
  wordmark: { standard: 'brandStandard', onColor: 'brandOnColor', onDark: 'brandOnDark' },
  icon: { standard: 'brandLogoStandard', onColor: 'brandLogoOnColor', onDark: 'brandLogoOnDark' },
  vertical: { standard: 'verticalBrandStandard', onColor: 'verticalBrandOnColor', onDark: 'verticalBrandOnDark' },
} as const;

/** The theme's properties for each size of the logo. */
const sizeStyles = {
  xsmall: { height: 'xSmallSize', verticalWidth: 'verticalXSmallWidth' },
  small: { height: 'smallSize', verticalWidth: 'verticalSmallWidth' },
  medium: { height: 'mediumSize', verticalWidth: 'verticalMediumWidth' },
  large: { height: 'largeSize', verticalWidth: 'verticalLargeWidth' },
  xlarge: { height: 'xLargeSize', verticalWidth: 'verticalXLargeWidth' },
} as const;
