import { createContext, type HTMLAttributes, type ReactNode, useContext, useMemo, useState } from 'react';
import { copyWith, type Fields, type RecordOf, type RecordType, recordTypeOf } from '../records/record';
import { deepEqual } from '../records/values';
import { cssClass } from './cssClass';
import { builtInTheme, getBuiltInStyle, type Theme } from './theme';
import { themeClass } from './themeClass';
import type { ThemeStyles } from './themeStyles';
import { type PTokens, type ThemeMode, wantedOrFirstMode } from './tokenSet';
import type { Token } from './tokens';

/** Puts the app's theme around everything. Another theme or mode changes colours and sizes without drawing anew. */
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
  /** The element that has the tokens; one that takes no part in the layout when not given. */
  readonly element?: HTMLAttributes<HTMLElement> | undefined;
  readonly children: ReactNode;
}

/**
 * Part of a page under tokens or styles of its own. What it lacks comes from the app's theme, never from another
 * override around it, so an override without either shows its children in the app's theme.
 */
export function ThemeOverride({ tokens, styles, element, children }: ThemeOverrideProps) {
  const theme = useContext(AppThemeContext);
  const scopeTokens = tokens ?? theme.tokens;
  const mode = wantedOrFirstMode(scopeTokens, theme.mode);
  const tokensClass = useMemo(() => themeClass(scopeTokens, mode), [scopeTokens, mode]);
  const scopeClass = `${tokensClass} ${cssClass({ display: 'contents' })}`;
  const lastingStyles = useStableValue(styles ?? theme.styles);
  return (
    <ThemeModeContext value={mode}>
      <ThemeClassContext value={scopeClass}>
        <StylesContext value={useMemo(() => lastingStyles && stylesByName(lastingStyles), [lastingStyles])}>
          <div {...element} className={element ? `${tokensClass} ${element.className}` : scopeClass}>
            {children}
          </div>
        </StylesContext>
      </ThemeClassContext>
    </ThemeModeContext>
  );
}

/** For what doesn't follow the app's mode: codes that scanners read dark on light, say. */
export function ThemeModeOverride({ mode, children }: { readonly mode: ThemeMode; readonly children: ReactNode }) {
  const theme = useContext(AppThemeContext);
  return <ThemeScope theme={useMemo(() => copyWith(theme, { mode }), [theme, mode])}>{children}</ThemeScope>;
}

/** How a component looks here: `useStyle(ButtonStyle)`. */
export function useStyle<F extends Fields>(type: RecordType<F>): RecordOf<RecordType<F>>;
/** The same with what a document changes of it: `useStyle(ButtonStyle, styleOverrides)`. */
export function useStyle<F extends Fields, O extends object>(
  type: RecordType<F>,
  overrides: O | undefined,
): WithOverrides<RecordOf<RecordType<F>>, O>;
export function useStyle(type: RecordType<Fields>, overrides?: object): unknown {
  const styles = useContext(StylesContext);
  const style = styles ? (styles.get(type.name) ?? type.defaults) : getBuiltInStyle(type);
  return overrides ? copyWith(style, overrides) : style;
}

/** Documents may write out what themes name by a token. */
type WithOverrides<S, O> = Omit<S, keyof O> & {
  readonly [K in keyof O]-?: K extends keyof S ? S[K] | NonNullable<O[K]> : O[K] | undefined;
};

/** The class that carries the tokens of this place, for what is drawn outside its page: dialogs, trays, tooltips. */
export function useThemeClassForOverlays(): string {
  return useContext(ThemeClassContext);
}

/** The mode of the colours in this place. They follow it by themselves; this is for pictures with a dark version. */
export function useThemeMode(): ThemeMode {
  return useContext(ThemeModeContext);
}

/** A token's value as style sheets write it ("16px", "#047af1ff"), for what draws by itself. */
export function readCssTokenValue(element: Element, token: Token): string {
  return getComputedStyle(element).getPropertyValue(`--${token}`);
}

const AppThemeContext = createContext(builtInTheme);
/** None where the app's own theme holds. */
const StylesContext = createContext<ReadonlyMap<string | undefined, unknown> | undefined>(undefined);
const ThemeClassContext = createContext('');
const ThemeModeContext = createContext<ThemeMode>('light');

/** The styles of a theme by the names of their tables. */
function stylesByName(styles: ThemeStyles): ReadonlyMap<string | undefined, unknown> {
  return new Map(Object.values(styles).map((style) => [recordTypeOf(style)?.name, style]));
}

/** The same value as long as newer ones are equal to it, so that nothing is drawn again for them. */
function useStableValue<T>(value: T): T {
  const [stableValue, setLasting] = useState(value);
  if (deepEqual(stableValue, value)) return stableValue;
  setLasting(value);
  return value;
}
