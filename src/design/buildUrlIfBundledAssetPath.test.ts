/*
 * Compares the URLs of accepted paths with the files on disk, and checks that other paths give
 * undefined.
 */
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { buildUrlIfBundledAssetPath } from './buildUrlIfBundledAssetPath';

test.each([
  ['assets/maps/pinpoint_without_icon.png', 'trelliq_zuvo'],
  ['assets/splashscreen/Zuvo_logo.json', ''],
  ['assets/brands/|locale|/brand_logo/zuvo_standard.svg', undefined],
  ['assets/skeleton-image-bg.svg', 'trelliq_core'],
])('%s of package %s is bundled', (path, packageName) => {
  // The file is looked up relative to the working directory, so the tests must run from the folder
  // that contains `assets`.
  expect(existsSync(`assets${buildUrlIfBundledAssetPath(path, packageName)}`)).toBe(true);
});

// Each part of a path must begin with a word character, which rules out "..", "%2e" and empty
// parts.
test.each([
  ['assets/../../secret.svg', 'trelliq_core'],
  ['assets/%2e%2e/secret.svg', 'trelliq_core'],
  ['assets//evil.example/a.svg', 'trelliq_core'],
  ['assets/a.svg', '..'],
  ['assets/a.svg', '/evil.example'],
  ['/assets/a.svg', 'trelliq_core'],
  ['https://evil.example/assets/a.svg', undefined],
  ['javascript:alert(1)', undefined],
  ['', undefined],
])('%s of package %s is refused', (path, packageName) => {
  expect(buildUrlIfBundledAssetPath(path, packageName)).toBeUndefined();
});
