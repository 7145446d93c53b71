import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle, useThemeMode } from '../../design/ThemeScope';
import { type ColorToken, cssVar } from '../../design/tokens';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { Brand } from '../pictures/Brand';
import type { TopBarProperties } from './definitions';
import css from './Logo.module.css';

/** The shop's logo at the start of a top bar. */
export function Logo({ bar, testId }: { bar: TopBarProperties; testId: string | undefined }): ReactNode {
  const { logoAction, styleOverrides: overrides } = bar;
  const style = useStyle(TopNavigationStyle, overrides);
  const { element, isLight } = useIsLightColor(overrides?.backgroundColor);
  const brand = (
    <Brand
      variant={style.brandVariant}
      size={style.brandSize}
      color={isLight ? 'onColor' : 'standard'}
      hasFixedBackground={overrides?.backgroundColor !== undefined}
    />
  );
  return (
    <div ref={element} className={css.logo}>
      {logoAction ? (
        <UnstyledButton label="logo" onPress={logoAction} testId={testId}>
          {brand}
        </UnstyledButton>
      ) : (
        <span data-testid={testId}>{brand}</span>
      )}
    </div>
  );
}

/**
 * Returns whether the background is light, but not white. Such a background needs the logo for coloured backgrounds. A
 * token's colour depends on the theme, so it is read from the computed style of `element`, which the caller must
 * render.
 */
function useIsLightColor(color: ColorToken | undefined) {
  const element = useRef<HTMLDivElement>(null);
  const mode = useThemeMode();
  const [isLight, setLight] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the colour of a token also depends on the theme mode
  useLayoutEffect(() => {
    const { current } = element;
    if (!current || !color) return setLight(false);
    current.style.color = cssVar(color);
    const light = luminance(getComputedStyle(current).color);
    current.style.color = '';
    setLight(light > 0.5 && light < 1);
  }, [color, mode]);
  return { element, isLight };
}

/** Returns the perceived brightness of a CSS colour, from 0 (black) to 1 (white). */
function luminance(color: string): number {
  const [red = 0, green = 0, blue = 0] = (color.match(/[\d.]+/g) ?? []).map((component) => {
    const channel = Number(component) / 255;
    return channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
