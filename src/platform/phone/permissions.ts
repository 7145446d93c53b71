import { findPosition } from './position';

/** What a browser can ask the shopper for. */
type BrowserPermission = 'camera' | 'microphone' | 'geolocation' | 'notifications';

/**
 * Permissions by the names that pages use. Where the browser lets the shopper choose each single file or event, there
 * is nothing to permit. What is missing here is never permitted: a browser has no such thing.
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

export async function hasPermission(name: string): Promise<boolean> {
  const question = permissions[name];
  if (!question || question === 'none needed') return question !== undefined;
  // Some browsers know no such permission before they are asked for it.
  const status = await navigator.permissions.query({ name: question as PermissionName }).catch(() => undefined);
  return status?.state === 'granted';
}

/** Asks the shopper. Whoever has refused it for good is not asked again by the browser. */
export async function requestPermission(name: string): Promise<boolean> {
  const question = permissions[name];
  if (!question || question === 'none needed') return question !== undefined;
  pendingRequests[question] ??= requests[question]().finally(() => {
    delete pendingRequests[question];
  });
  return pendingRequests[question];
}

/** Two who ask at once get one answer. */
const pendingRequests: Partial<Record<BrowserPermission, Promise<boolean>>> = {};

const requests: Readonly<Record<BrowserPermission, () => Promise<boolean>>> = {
  camera: () => requestMedia({ video: true }),
  microphone: () => requestMedia({ audio: true }),
  geolocation: async () => {
    await findPosition(false).catch(() => {});
    return hasPermission('location');
  },
  notifications: async () => (await Notification.requestPermission()) === 'granted',
};

async function requestMedia(wanted: MediaStreamConstraints): Promise<boolean> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(wanted);
    for (const track of stream.getTracks()) track.stop();
    return true;
  } catch {
    return false;
  }
}
