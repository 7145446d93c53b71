import { useSyncExternalStore } from 'react';
import { type DaysSince1970, today } from './day';

/** Returns the current day. The component is drawn again at midnight. */
export function useToday(): DaysSince1970 {
  return useSyncExternalStore(subscribeToDayChange, today);
}

/**
 * Calls `checkDay` at midnight, and whenever the page is hidden or shown. Extra calls are harmless: React only draws
 * the component again if `today` returns another day.
 */
function subscribeToDayChange(checkDay: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const check = () => {
    checkDay();
    clearTimeout(timer);
    // Checks again at midnight.
    timer = setTimeout(check, new Date().setHours(24, 0, 0, 0) - Date.now());
  };
  check();
  // Timers don't run while the phone sleeps. So check the day again when the page becomes visible.
  document.addEventListener('visibilitychange', check);
  return () => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', check);
  };
}
