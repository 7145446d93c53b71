/** Whether the phone has a network at all; the backend may be out of reach all the same. */
export interface Connectivity {
  isOnline(): boolean;
  /** Tells when that changes; the result ends it. */
  subscribe(listener: () => void): () => void;
}

export const browserConnectivity: Connectivity = {
  isOnline: () => navigator.onLine,
  subscribe(listener) {
    addEventListener('online', listener);
    addEventListener('offline', listener);
    return () => {
      removeEventListener('online', listener);
      removeEventListener('offline', listener);
    };
  },
};
