import { vi } from 'vitest';
import type { Device } from './device';
import { memoryDocumentStores } from './documentStores';
import { memoryFileCache } from './fileCache';
import { memoryKeyValueStore } from './keyValueStore';
import { phone } from './phone/phone';
import { memorySecretStore } from './secretStore';
import { translations } from './texts/translations';

/** Creates a phone for tests. It stores everything in memory and records its calls. */
export function testDevice(settings: Readonly<Record<string, string>> = {}) {
  const device = {
    store: memoryKeyValueStore(settings),
    tabStore: memoryKeyValueStore(),
    secrets: memorySecretStore(),
    documents: memoryDocumentStores(),
    fileCache: memoryFileCache(),
    isOnline: vi.fn(() => true),
    onHidden: vi.fn((_: () => void) => () => {}),
    // Tests have no other tabs.
    withLock: <T>(_: string, task: () => Promise<T>) => task(),
    systemVersion: vi.fn(async () => '14.0.0'),
    openExternally: vi.fn(),
    openAppStore: vi.fn(),
    visitSite: vi.fn(async (_: string) => true),
    goBackToApp: vi.fn(async () => {}),
    setDocumentLanguage: vi.fn(),
    fetchTranslations: vi.fn(async (_: string) => translations),
    closeWindowOrThrow: vi.fn(),
    loadPhone: vi.fn(async () => mockedPhone),
  };
  const mockedPhone = testPhone();
  // Reports a missing function here, and not in each test that creates a device.
  device satisfies Device;
  return device as typeof device & Device;
}

/** Mocks the functions of `phone.ts`. They return undefined, except those with a result below. */
function testPhone() {
  const mocked = vi.mockObject(phone);
  const { files, push } = mocked;
  mocked.findPosition.mockResolvedValue({ latitude: 4, longitude: -74.1 });
  mocked.hasPermission.mockResolvedValue(true);
  mocked.requestPermission.mockResolvedValue(true);
  mocked.withProgressBar.mockImplementation((transfer) => transfer((content) => content));
  push.isPushAvailable.mockResolvedValue(true);
  push.subscribeToPush.mockResolvedValue('address');
  push.unsubscribeFromPush.mockResolvedValue(true);
  files.getSignOutSignal.mockImplementation(() => new AbortController().signal);
  files.hasFile.mockResolvedValue(false);
  return mocked;
}
