import { vi } from 'vitest';
import type { Device } from './device';
import { memoryDocumentStores } from './documentStores';
import { memoryFileCache } from './fileCache';
import { memoryKeyValueStore } from './keyValueStore';
import { memorySecretStore } from './secretStore';

/** A phone for tests: it forgets all in the end, and writes down what it is asked to do. */
export function testDevice(settings: Readonly<Record<string, string>> = {}) {
  return {
    store: memoryKeyValueStore(settings),
    secrets: memorySecretStore(),
    documents: memoryDocumentStores(),
    cache: memoryFileCache(),
    isOnline: vi.fn(() => true),
    systemVersion: vi.fn(async () => '14.0.0'),
    showsCertificate: vi.fn(async () => undefined),
    openOutside: vi.fn(),
    speak: vi.fn(),
  } satisfies Device;
}
