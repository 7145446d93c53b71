import type { ColorToken } from '../../design/tokens';

/** A shadow as page documents give it. */
export interface ShadowOverrides {
  readonly blurRadius?: number | undefined;
  readonly spreadRadius?: number | undefined;
  readonly offset?: { readonly dx: number; readonly dy: number } | undefined;
  readonly color?: ColorToken | undefined;
}

/** For `look({ boxShadow })`. A shadow without any value is a black outline. */
export function boxShadow({ offset, blurRadius = 0, spreadRadius = 1, color }: ShadowOverrides): string {
  return `${offset?.dx ?? 0}px ${offset?.dy ?? 0}px ${blurRadius}px ${spreadRadius}px ${color ?? '#000'}`;
}
