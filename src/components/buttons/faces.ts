import { type Declarations, look } from '../../design/look';
import type { BorderToken, ColorToken, ElevationToken } from '../../design/tokens';
import css from './faces.module.css';

/** The colours and lines of a button in one of its states. */
export interface Face {
  readonly text: ColorToken;
  readonly fill?: ColorToken | undefined;
  readonly border?: BorderToken | number | undefined;
  readonly borderColor?: ColorToken | undefined;
  readonly shadow?: ElevationToken | undefined;
  readonly icon?: ColorToken | undefined;
  readonly iconFill?: ColorToken | undefined;
}

/** The classes of a button that looks like `resting`, and like `pressed` under a finger. */
export function faces(resting: Face, pressed: Face): string {
  return `${css.face} ${look({ ...properties('', resting), ...properties('pressed-', pressed) })}`;
}

/**
 * What `make` gives for a style and these choices, worked out once: a page has hundreds of buttons of the same look.
 */
export function remembered(style: object, choices: unknown, make: () => string): string {
  let made = classes.get(style);
  if (!made) {
    made = new Map();
    classes.set(style, made);
  }
  const key = JSON.stringify(choices);
  const known = made.get(key);
  if (known !== undefined) return known;
  const name = make();
  made.set(key, name);
  return name;
}

const classes = new WeakMap<object, Map<string, string>>();

function properties(prefix: string, face: Face): Declarations {
  return Object.fromEntries(Object.entries(face).map(([part, value]) => [`--${prefix}${part}`, value]));
}
