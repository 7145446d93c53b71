import { expect, test, vi } from 'vitest';
import { testDevice } from '../src/platform/testing';
import { SettingsSections } from '../src/services/configuration/sections';
import { findFlagSettings } from './flags';

test('the app decrypts the settings that the flag service has encrypted', async () => {
  const { VITE_FLAG_KEY: flagKey, VITE_SECTION_PASSPHRASE: sectionPassphrase } = import.meta.env;
  const call = { baseUrl: 'http://shop', language: '', name: '', ownerId: '', phoneId: '', pagesFolder: undefined };
  vi.stubGlobal('fetch', async (_: string, { body }: { body: URLSearchParams }) => {
    return new Response(findFlagSettings({ ...call, fields: Object.fromEntries(body) }));
  });
  const settings = { flagServiceUrl: '', flagKey, sectionPassphrase };
  const start = () =>
    new SettingsSections({ settings, device: testDevice({ 'persistent:country': 'US' }), report: vi.fn() });
  const sections = start();
  expect(await sections.readAfterDueRefresh('privacy_config')).toMatchObject({
    client_secret: 'sample-consent-secret',
  });
  const { device_certificate } = await sections.readAfterDueRefresh('security');
  expect(device_certificate).toMatch(/^-----BEGIN PRIVATE KEY-----\n/);
  expect(await start().readAfterDueRefresh('security')).toMatchObject({ device_certificate });
  vi.unstubAllGlobals();
});
