import { getPositionOrUndefinedIfDenied } from './position';

/** Permissions that a browser can ask the user for. */
type BrowserPermission = 'camera' | 'microphone' | 'geolocation' | 'notifications';

/**
 * Maps the permission names that pages use to the browser's permissions. "none needed" means that the user picks each
 * file or calendar event in a browser dialog, so there is no permission to ask for. A name that isn't listed here is
 * always refused.
 */
const permissions: Readonly<Record<string, BrowserPermission | 'none needed' | undefined>> = {
  camera: 'camera',
  microphone: 'microphone',
  speech: 'microphone',
  location: 'geolocation',
  locationWhenInUse: 'geolocation',
  notification: 'notifications',
  calendar: 'none needed',
  mediaLibrary: 'none needed',
  photos: 'none needed',
  photosAddOnly: 'none needed',
  storage: 'none needed',
};

/** Whether the user has granted a permission. Also true if no permission is needed. */
export async function hasPermission(name: string): Promise<boolean> {
  const permission = permissions[name];
  if (permission === undefined) return false;
  if (permission === 'none needed') return true;
  // Some browsers don't know a permission until it was requested once. `query` then fails, and the permission counts as
  // not granted.
  const status = await navigator.permissions.query({ name: permission as PermissionName }).catch(() => undefined);
  return status?.state === 'granted';
}

/** Asks the user for a permission. If the user has refused it for good, the browser returns false without asking. */
export async function requestPermission(name: string): Promise<boolean> {
  const permission = permissions[name];
  if (permission === undefined) return false;
  if (permission === 'none needed') return true;
  pendingRequests[permission] ??= requests[permission]().finally(() => {
    delete pendingRequests[permission];
  });
  return pendingRequests[permission];
}

/** If a permission is requested twice at the same time, both requests wait for the same browser prompt. */
const pendingRequests: Partial<Record<BrowserPermission, Promise<boolean>>> = {};

const requests: Readonly<Record<BrowserPermission, () => Promise<boolean>>> = {
  camera: () => requestMediaPermission({ video: true }),
  microphone: () => requestMediaPermission({ audio: true }),
  geolocation: async () => {
    await getPositionOrUndefinedIfDenied(false).catch(() => {});
    return hasPermission('location');
  },
  notifications: async () => (await Notification.requestPermission()) === 'granted',
};

async function requestMediaPermission(constraints: MediaStreamConstraints): Promise<boolean> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(constraints);
    for (const track of stream.getTracks()) track.stop();
    return true;
  } catch {
    return false;
  }
}
