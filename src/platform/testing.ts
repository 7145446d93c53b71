import { vi } from 'vitest';
import type { Device } from './device';
import { memoryDocumentStores } from './documentStores';
import { memoryFileCache } from './fileCache';
import { memoryKeyValueStore } from './keyValueStore';
import { phone } from './phone/phone';
import { memorySecretStore } from './secretStore';
import { translations } from './texts/translations';

/** A phone for tests: it forgets all in the end, and writes down what it is asked to do. */
export function testDevice(settings: Readonly<Record<string, string>> = {}) {
  const device = {
    store: memoryKeyValueStore(settings),
    tab: memoryKeyValueStore(),
    secrets: memorySecretStore(),
    documents: memoryDocumentStores(),
    cache: memoryFileCache(),
    isOnline: vi.fn(() => true),
    isAway: vi.fn(() => false),
    // There is no other tab.
    oneAtATime: <T>(_: string, task: () => Promise<T>) => task(),
    systemVersion: vi.fn(async () => '14.0.0'),
    openOutside: vi.fn(),
    openStore: vi.fn(),
    leaveFor: vi.fn(async (_: string) => true),
    comeBack: vi.fn(async () => {}),
    tellLanguage: vi.fn(),
    fetchTranslations: vi.fn(async (_: string) => translations),
    closeWindow: vi.fn(),
    phone: vi.fn(async () => asked),
  };
  const asked = testPhone();
  // What is missing above is told here, and not by each test that has a device.
  device satisfies Device;
  return device as typeof device & Device;
}

/** What only some pages ask of it does nothing, unless it has an answer here. */
function testPhone() {
  const mocked = vi.mockObject(phone);
  const { files, push } = mocked;
  mocked.findPosition.mockResolvedValue({ latitude: 4, longitude: -74.1 });
  mocked.isPermitted.mockResolvedValue(true);
  mocked.askForPermission.mockResolvedValue(true);
  mocked.showTransfer.mockImplementation((transfer) => transfer((content) => content));
  push.isPossible.mockResolvedValue(true);
  push.subscribe.mockResolvedValue('address');
  push.unsubscribe.mockResolvedValue(true);
  files.owner.mockImplementation(() => new AbortController().signal);
  files.has.mockResolvedValue(false);
  return mocked;
}
