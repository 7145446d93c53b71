/*
 * Checks the icon loaders against the installed icon packages, so an update that drops, renames or
 * renumbers icons is noticed.
 */
import { expect, test } from 'vitest';
import { loadIconSvgsByFileName, loadPavoIconPaths } from './icons';

test('the app has all 197 icons of its own, and their paths contain no invalid numbers', () => {
  const drawings = Object.values(loadPavoIconPaths());
  expect(drawings).toHaveLength(197);
  // A missing attribute of a circle or rectangle becomes NaN in the path, and "N" isn't among the
  // allowed letters.
  expect(drawings.filter((lines) => !/^M[-\dMmLlHhVvCcSsQqTtAaZz., ]+$/.test(lines))).toEqual([]);
});

// The Feather codes are counted from e900, so zoom_out at ea17 (index 279) also detects icons
// missing or added before it.
test.each([
  ['MaterialCommunityIcons', 'account_alert_outline', 'f0b50'],
  ['MaterialCommunityIcons', 'access_point_network', 'f0002'],
  ['MaterialIcons', 'add_location', 'e567'],
  ['MaterialIcons', 'info_outline', 'e88f'],
  ['MaterialIcons', 'report_gmailerrorred', 'f30f'],
  ['FeatherIcons', 'activity', 'e900'],
  ['FeatherIcons', 'zoom_out', 'ea17'],
] as const)('%s has the icon %s under its code point %s, too', (family, name, code) => {
  const files = loadIconSvgsByFileName(family);
  expect(files.get(`${name}.svg`)).toMatch(/^<.*<path [^>]*d="[^"]{8}/s);
  expect(files.get(`u-${code}.svg`)).toBe(files.get(`${name}.svg`));
});
