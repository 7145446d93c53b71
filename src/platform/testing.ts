import { vi } from 'vitest';
import type { Device } from './device';
import { memoryDocumentStores } from './documentStores';
import { memoryFileCache } from './fileCache';
import { memoryKeyValueStore } from './keyValueStore';
import type { Phone } from './phone/phone';
import type { Position } from './phone/position';
import { memorySecretStore } from './secretStore';

/** A phone for tests: it forgets all in the end, and writes down what it is asked to do. */
export function testDevice(settings: Readonly<Record<string, string>> = {}) {
  const phone = {
    shareText: vi.fn(),
    copyText: vi.fn(),
    addToCalendar: vi.fn(),
    pickPicture: vi.fn(async (): Promise<File | undefined> => undefined),
    pickFilm: vi.fn(async (): Promise<File | undefined> => undefined),
    findPosition: vi.fn(async (): Promise<Position | undefined> => ({ latitude: 4, longitude: -74.1 })),
    isPermitted: vi.fn(async () => true),
    askForPermission: vi.fn(async () => true),
    showTransfer: (transfer) => transfer((content) => content),
    push: {
      isPossible: vi.fn(async () => true),
      subscribe: vi.fn(async (_: string): Promise<string | undefined> => 'address'),
      unsubscribe: vi.fn(async () => true),
      clear: vi.fn(),
    },
    files: {
      owner: () => new AbortController().signal,
      has: vi.fn(async () => false),
      save: vi.fn(),
      open: vi.fn(),
      clear: vi.fn(),
    },
  } satisfies Phone;
  return {
    store: memoryKeyValueStore(settings),
    tab: memoryKeyValueStore(),
    secrets: memorySecretStore(),
    documents: memoryDocumentStores(),
    cache: memoryFileCache(),
    isOnline: vi.fn(() => true),
    systemVersion: vi.fn(async () => '14.0.0'),
    openOutside: vi.fn(),
    openStore: vi.fn(),
    leaveFor: vi.fn(async (_: string) => true),
    comeBack: vi.fn(async () => {}),
    tellLanguage: vi.fn(),
    closeWindow: vi.fn(),
    phone: vi.fn(async () => phone),
  } satisfies Device;
}
