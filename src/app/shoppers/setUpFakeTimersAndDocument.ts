/*
 * Gives each test a fake clock, document and animation frames, and puts the real ones back
 * afterwards.
 */
import { afterEach, beforeEach, vi } from 'vitest';

/** Whoever tries something here needs no browser, and no time. */
export function setUpFakeTimersAndDocument(): void {
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
    vi.stubGlobal('document', new EventTarget());
    vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16));
    // Comes after useFakeTimers, so that this is the fake clearTimeout.
    vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
}
