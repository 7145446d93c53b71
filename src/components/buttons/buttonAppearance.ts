import { type CssDeclarations, cssClass } from '../../design/cssClass';
import type { BorderToken, ColorToken, ElevationToken } from '../../design/tokens';
import css from './buttonAppearance.module.css';

/** The colours and lines of a button in one of its states. */
export interface ButtonAppearance {
  readonly text: ColorToken;
  readonly fill?: ColorToken | undefined;
  readonly border?: BorderToken | number | undefined;
  readonly borderColor?: ColorToken | undefined;
  readonly shadow?: ElevationToken | undefined;
  readonly icon?: ColorToken | undefined;
  readonly iconFill?: ColorToken | undefined;
}

/** The classes of a button that looks like `normal`, and like `pressed` under a finger. */
export function appearanceClasses(normal: ButtonAppearance, pressed: ButtonAppearance): string {
  return `${css.face} ${cssClass({ ...toCssVariables('', normal), ...toCssVariables('pressed-', pressed) })}`;
}

/**
 * What `createClass` gives for a style and these choices, worked out once: a page has hundreds of buttons of the same look.
 */
export function getOrCreateClass(style: object, options: unknown, createClass: () => string): string {
  let classesOfStyle = classesByStyle.get(style);
  if (!classesOfStyle) {
    classesOfStyle = new Map();
    classesByStyle.set(style, classesOfStyle);
  }
  const key = JSON.stringify(options);
  const known = classesOfStyle.get(key);
  if (known !== undefined) return known;
  const name = createClass();
  classesOfStyle.set(key, name);
  return name;
}

const classesByStyle = new WeakMap<object, Map<string, string>>();

function toCssVariables(prefix: string, appearance: ButtonAppearance): CssDeclarations {
  return Object.fromEntries(Object.entries(appearance).map(([part, value]) => [`--${prefix}${part}`, value]));
}
