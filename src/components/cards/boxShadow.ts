import { color } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import type { Settled } from '../../engine/nodes/settle';
import { real } from '../../records/kinds';
import { nested, type Of, record } from '../../records/record';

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

type Shadow = Settled<Of<typeof BoxShadowOverrides>>;

/** For `look({ boxShadow })`. A shadow without any value is a black outline. */
export function boxShadow({ offset, blurRadius = 0, spreadRadius = 1, color }: Shadow): string {
  return `${offset?.dx ?? 0}px ${offset?.dy ?? 0}px ${blurRadius}px ${spreadRadius}px ${color ?? '#000'}`;
}
