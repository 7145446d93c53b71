/*
 * Checks how values from the backend's sections are combined with the settings of the build.
 * `settings` passes plain objects as sections and no developer's choice, so each result depends
 * only on the build and the given sections.
 */
import { expect, test } from 'vitest';
import type { BuildSettings } from '../../platform/buildSettings';
import type { JsonMap } from '../../records/codecs';
import { createNetworkSettings } from './networkSettings';
import type { SectionName } from './sections';

const build = {
  configurationUrl: 'https://shop.example/core',
  authorizationServerUrl: 'https://{tenant}.login.example/{tenant}/',
  trustedHosts: ['files.example'],
} as unknown as BuildSettings;

function settings(sections: Partial<Record<SectionName, JsonMap>>) {
  return createNetworkSettings(build, { readNowAndRefreshIfOutdated: (name) => sections[name] ?? {} });
}

test('the sections replace settings of the build', () => {
  const given = {
    config_url: { config_url: 'https://newer.example/core' },
    auth: { tenant: 'zuvo' },
    monitoring: { requestTimeout: 7 },
  };
  // The tenant fills both placeholders, and 7 seconds become 7000 ms. The trusted host is still
  // that of the build's URL, not that of the newer one.
  expect(settings(given)).toEqual({
    configurationUrl: 'https://newer.example/core',
    authorizationServerUrl: 'https://zuvo.login.example/zuvo/',
    trustedHosts: ['files.example', 'shop.example'],
    timeoutMs: 7000,
  });
});

// `Number` turns a missing timeout and "a" into NaN, which is not above 0, and neither is -1. All
// three cases therefore get the default of 10 seconds.
test.each<[what: string, sections: Partial<Record<SectionName, JsonMap>>]>([
  ['no settings', {}],
  ['values of a wrong type', { config_url: { config_url: 5 }, monitoring: { requestTimeout: 'a' } }],
  [
    'an unencrypted URL and a negative timeout',
    { config_url: { config_url: 'http://newer.example/core' }, monitoring: { requestTimeout: -1 } },
  ],
])('keeps the settings of the build if the sections have %s', (_, sections) => {
  const unchanged = { configurationUrl: 'https://shop.example/core', timeoutMs: 10_000 };
  expect(settings(sections)).toMatchObject(unchanged);
});
