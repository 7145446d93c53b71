import { useSyncExternalStore } from 'react';
import { type Day, today } from './day';

/** Today, also on a phone that is left open overnight. */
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
  // Clocks of pages stand still while the phone sleeps.
  document.addEventListener('visibilitychange', look);
  return () => {
    clearTimeout(midnight);
    document.removeEventListener('visibilitychange', look);
  };
}
