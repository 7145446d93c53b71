import { useSyncExternalStore } from 'react';
import { type Day, today } from './day';

/** Returns the current day. The component is drawn again at midnight. */
export function useToday(): Day {
  return useSyncExternalStore(subscribeToDayChange, today);
}

function subscribeToDayChange(onChange: () => void): () => void {
  let midnight: ReturnType<typeof setTimeout>;
  const look = () => {
    onChange();
    clearTimeout(midnight);
    midnight = setTimeout(look, new Date().setHours(24, 0, 0, 0) - Date.now());
  };
  look();
  // Timers don't run while the phone sleeps, so the day may have changed when the page becomes visible again.
  document.addEventListener('visibilitychange', look);
  return () => {
    clearTimeout(midnight);
    document.removeEventListener('visibilitychange', look);
  };
}
