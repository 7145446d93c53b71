import { createContext, type HTMLAttributes, type ReactNode, useContext, useMemo, useState } from 'react';
import { copyWith, type Fields, type RecordOf, type RecordType, recordTypeOf } from '../records/record';
import { deepEqual } from '../records/values';
import { cssClass } from './cssClass';
import { builtInTheme, getStyleOfBuiltInTheme, type Theme } from './theme';
import { themeClass } from './themeClass';
import type { ThemeStyles } from './themeStyles';
import { chooseMode, type PTokens, type ThemeMode } from './tokenSet';
import type { Token } from './tokens';

/**
 * Applies the app's theme to its children. A change of tokens or mode only changes CSS variables, so the children
 * aren't rendered again.
 */
export function ThemeScope({ theme, children }: { readonly theme: Theme; readonly children: ReactNode }) {
  return (
    <AppThemeContext value={theme}>
      <ThemeOverride>{children}</ThemeOverride>
    </AppThemeContext>
  );
}

interface ThemeOverrideProps {
  readonly tokens?: PTokens | undefined;
  readonly styles?: ThemeStyles | undefined;
  /**
   * Properties of the <div> around the children. If `divProps` is missing, the <div> has no box of its own and only
   * sets the design tokens.
   */
  readonly divProps?: HTMLAttributes<HTMLElement> | undefined;
  readonly children: ReactNode;
}

/**
 * Applies other tokens or styles to a part of a page. Tokens or styles that are left out come from the app's theme,
 * even if this part is inside another override.
 */
export function ThemeOverride({ tokens, styles, divProps, children }: ThemeOverrideProps) {
  const theme = useContext(AppThemeContext);
  const usedTokens = tokens ?? theme.tokens;
  const mode = chooseMode(usedTokens, theme.mode);
  const tokensClass = useMemo(() => themeClass(usedTokens, mode), [usedTokens, mode]);
  // With this class, an element has no box of its own: it only sets the design tokens for its children.
  const layoutNeutralClass = `${tokensClass} ${cssClass({ display: 'contents' })}`;
  const elementClass = divProps ? `${tokensClass} ${divProps.className}` : layoutNeutralClass;
  const stylesByName = useStylesByName(styles ?? theme.styles);
  return (
    <ThemeModeContext value={mode}>
      <OverlayClassContext value={layoutNeutralClass}>
        <StylesContext value={stylesByName}>
          <div {...divProps} className={elementClass}>
            {children}
          </div>
        </StylesContext>
      </OverlayClassContext>
    </ThemeModeContext>
  );
}

/** Shows its children in a fixed mode. A QR code, for example, is always dark on light, because scanners need that. */
export function ThemeModeOverride({ mode, children }: { readonly mode: ThemeMode; readonly children: ReactNode }) {
  const theme = useContext(AppThemeContext);
  return <ThemeScope theme={useMemo(() => copyWith(theme, { mode }), [theme, mode])}>{children}</ThemeScope>;
}

/** Returns the style of a component in the current theme. Example: `useStyle(ButtonStyle)`. */
export function useStyle<F extends Fields>(type: RecordType<F>): RecordOf<RecordType<F>>;
/** Returns the current style of a component with overrides. Example: `useStyle(ButtonStyle, styleOverrides)`. */
export function useStyle<F extends Fields, O extends object>(
  type: RecordType<F>,
  overrides: O | undefined,
): WithOverrides<RecordOf<RecordType<F>>, O>;
export function useStyle(type: RecordType<Fields>, overrides?: object): unknown {
  const styles = useContext(StylesContext);
  const style = styles ? (styles.get(type.name) ?? type.defaults) : getStyleOfBuiltInTheme(type);
  return overrides ? copyWith(style, overrides) : style;
}

/**
 * The type of a theme's style after a page document has overridden some of its properties. Where a theme can only name
 * a token, a document can also give the value itself, such as a colour.
 */
type WithOverrides<S, O> = Omit<S, keyof O> & {
  readonly [K in keyof O]-?: K extends keyof S ? S[K] | NonNullable<O[K]> : O[K] | undefined;
};

/**
 * Returns the CSS class that defines the current design tokens, for elements that are drawn outside their page:
 * dialogs, trays and tooltips.
 */
export function useThemeClassForOverlays(): string {
  return useContext(OverlayClassContext);
}

/** Returns the current mode, for pictures that have a dark version. Colours adapt to the mode without this hook. */
export function useThemeMode(): ThemeMode {
  return useContext(ThemeModeContext);
}

/** Returns the value of a token as CSS text, such as "16px" or "#047af1ff". For components that draw without CSS. */
export function readCssTokenValue(element: Element, token: Token): string {
  return getComputedStyle(element).getPropertyValue(`--${token}`);
}

const AppThemeContext = createContext(builtInTheme);
/** Undefined in the built-in theme, whose styles come from `getStyleOfBuiltInTheme`. */
const StylesContext = createContext<ReadonlyMap<string | undefined, unknown> | undefined>(undefined);
const OverlayClassContext = createContext('');
const ThemeModeContext = createContext<ThemeMode>('light');

/**
 * Returns the styles of a theme, keyed by record name. The map stays the same until a style changes, so that React
 * doesn't render all components again.
 */
function useStylesByName(styles: ThemeStyles | undefined): ReadonlyMap<string | undefined, unknown> | undefined {
  const [knownStyles, setKnownStyles] = useState(styles);
  if (!deepEqual(knownStyles, styles)) setKnownStyles(styles);
  return useMemo(
    () => knownStyles && new Map(Object.values(knownStyles).map((style) => [recordTypeOf(style)?.name, style])),
    [knownStyles],
  );
}
