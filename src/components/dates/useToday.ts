import { useSyncExternalStore } from 'react';
import { type DaysSince1970, today } from './day';

/** Returns the current day. The component is drawn again at midnight. */
export function useToday(): DaysSince1970 {
  return useSyncExternalStore(subscribeToDayChange, today);
}

/** Extra calls of `checkDay` are harmless: React only draws the component again if `today` returns another day. */
function subscribeToDayChange(checkDay: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const checkNowAndAtMidnight = () => {
    checkDay();
    clearTimeout(timer);
    timer = setTimeout(checkNowAndAtMidnight, new Date().setHours(24, 0, 0, 0) - Date.now());
  };
  checkNowAndAtMidnight();
  // Timers don't run while the phone sleeps, so the day may have changed when the page becomes visible again.
  document.addEventListener('visibilitychange', checkNowAndAtMidnight);
  return () => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', checkNowAndAtMidnight);
  };
}
