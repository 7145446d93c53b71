import { useSyncExternalStore } from 'react';
import { type Day, today } from './day';

/** Returns the current day. The component is drawn again at midnight. */
export function useToday(): Day {
  return useSyncExternalStore(subscribeToDayChange, today);
}

function subscribeToDayChange(onChange: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const checkDay = () => {
    onChange();
    clearTimeout(timer);
    timer = setTimeout(checkDay, new Date().setHours(24, 0, 0, 0) - Date.now());
  };
  checkDay();
  // Timers don't run while the phone sleeps, so the day may have changed when the page becomes visible again.
  document.addEventListener('visibilitychange', checkDay);
  return () => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', checkDay);
  };
}
