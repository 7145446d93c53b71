import { type ColorToken, color } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import { real } from '../../records/kinds';
import { nested, record } from '../../records/record';

const ShadowOffset = record('ShadowOffset', {
  dx: real(0),
  dy: real(0),
});

export const BoxShadowOverrides = record('BoxShadowOverrides', {
  blurRadius: bound.real(),
  spreadRadius: bound.real(),
  offset: nested(ShadowOffset)(),
  color: bound.oneOf(color)(),
});

/** A shadow as page documents give it. */
interface ShadowOverrides {
  readonly blurRadius?: number | undefined;
  readonly spreadRadius?: number | undefined;
  readonly offset?: { readonly dx: number; readonly dy: number } | undefined;
  readonly color?: ColorToken | undefined;
}

/** For `look({ boxShadow })`. A shadow without any value is a black outline. */
export function boxShadow({ offset, blurRadius = 0, spreadRadius = 1, color }: ShadowOverrides): string {
  return `${offset?.dx ?? 0}px ${offset?.dy ?? 0}px ${blurRadius}px ${spreadRadius}px ${color ?? '#000'}`;
}
