import { color } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { real } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';

const ShadowOffset = record('ShadowOffset', {
  /** To the right, in pixels. */
  dx: real(0),
  /** Down, in pixels. */
  dy: real(0),
});

/** A shadow. If it has no properties at all, it is a black outline of 1 pixel. */
export const BoxShadowOverrides = record('BoxShadowOverrides', {
  /** How blurred the edge of the shadow is, in pixels. Default: 0. */
  blurRadius: bound.real(),
  /** How much larger the shadow is than the box, in pixels. Default: 1. */
  spreadRadius: bound.real(),
  /** How far the shadow is moved to the right and down. */
  offset: nested(ShadowOffset)(),
  /** Default: black. */
  color: bound.oneOf(color)(),
});

type Shadow = Resolved<RecordOf<typeof BoxShadowOverrides>>;

/** Returns a value for the CSS property "box-shadow". A shadow without any properties is a black outline of 1 pixel. */
export function toCssBoxShadow({ offset, blurRadius = 0, spreadRadius = 1, color }: Shadow): string {
  return `${offset?.dx ?? 0}px ${offset?.dy ?? 0}px ${blurRadius}px ${spreadRadius}px ${color ?? '#000'}`;
}
