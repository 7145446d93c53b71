import { type CssDeclarations, cssClass } from '../../design/cssClass';
import type { BorderToken, ColorToken, ElevationToken } from '../../design/tokens';
import css from './buttonAppearance.module.css';

/** The colours, border and shadow of a button in one state, such as "disabled". */
export interface ButtonAppearance {
  readonly text: ColorToken;
  readonly fill?: ColorToken | undefined;
  readonly border?: BorderToken | number | undefined;
  readonly borderColor?: ColorToken | undefined;
  readonly shadow?: ElevationToken | undefined;
  readonly icon?: ColorToken | undefined;
  readonly iconFill?: ColorToken | undefined;
}

/** Returns the CSS classes for a button that looks like `normal`, and like `pressed` during a tap. */
export function appearanceClasses(normal: ButtonAppearance, pressed: ButtonAppearance): string {
  return `${css.face} ${cssClass({ ...toCssVariables('', normal), ...toCssVariables('pressed-', pressed) })}`;
}

/**
 * Returns the CSS class for a combination of theme style and options. `createClass` runs only once for each
 * combination, because a page can have hundreds of buttons that look the same.
 */
export function cachedClass(style: object, options: unknown, createClass: () => string): string {
  let classesOfStyle = classesByStyle.get(style);
  if (!classesOfStyle) {
    classesOfStyle = new Map();
    classesByStyle.set(style, classesOfStyle);
  }
  const key = JSON.stringify(options);
  const existingClass = classesOfStyle.get(key);
  if (existingClass !== undefined) return existingClass;
  const createdClass = createClass();
  classesOfStyle.set(key, createdClass);
  return createdClass;
}

const classesByStyle = new WeakMap<object, Map<string, string>>();

function toCssVariables(prefix: string, appearance: ButtonAppearance): CssDeclarations {
  return Object.fromEntries(Object.entries(appearance).map(([part, value]) => [`--${prefix}${part}`, value]));
}
