import { onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';

/** Until the test has ended, the phone's own controls lie over so many pixels of the screen. */
export async function coverEdges(edges: { readonly top?: number; readonly bottom?: number }): Promise<void> {
  const cover = (insets: typeof edges) => cdp().send('Emulation.setSafeAreaInsetsOverride', { insets });
  onTestFinished(() => void cover({}));
  await cover(edges);
}
