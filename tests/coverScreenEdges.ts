import { onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';

/**
 * Simulates a phone whose system bars cover the edges of the screen, until the test has ended. The sizes are in pixels.
 */
export async function coverScreenEdges(edges: { readonly top?: number; readonly bottom?: number }): Promise<void> {
  const cover = (insets: typeof edges) => cdp().send('Emulation.setSafeAreaInsetsOverride', { insets });
  onTestFinished(() => void cover({}));
  await cover(edges);
}
