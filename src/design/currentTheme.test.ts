/*
 * Runs `CurrentTheme` with fake surroundings: a store of theme documents, a reload, a device mode
 * and an error report. The tests apply references one after the other and check the resulting
 * theme, and some also count the calls of the fakes.
 */
import { expect, test, vi } from 'vitest';
import { CurrentTheme } from './currentTheme';

function wardrobe({ dark = false, stored = {} as Record<string, object> } = {}) {
  // `dark` and `stored` are read again at each call, so a test can change them after the theme has
  // been created.
  const device = { dark };
  const reload = vi.fn(async () => {});
  const report = vi.fn();
  const find = vi.fn(async (name: string) => stored[name] as Readonly<Record<string, unknown>> | undefined);
  const theme = new CurrentTheme({ find, reload, report, deviceIsDark: () => device.dark });
  const changed = vi.fn();
  theme.subscribe(changed);
  return { theme, device, find, reload, report, changed, stored };
}

test('a page without a wish gets the app’s theme in the device’s mode', async () => {
  const { theme, device, changed } = wardrobe({ dark: true });
  expect(theme.get()).toMatchObject({ name: 'Pavo V1', mode: 'dark' });

  await theme.apply({ name: 'pavov1', mode: 'light' });
  expect(theme.get().mode).toBe('light');
  // Mode names must match exactly. "Light" is unknown, so the device's mode counts, which is dark
  // here.
  await theme.apply({ name: 'pavov1', mode: 'Light' });
  expect(theme.get().mode).toBe('dark');
  await theme.apply({ mode: 'protanomaly' });
  expect(theme.get().mode).toBe('protanomaly');
  await theme.apply();
  expect(theme.get().mode).toBe('dark');
  expect(changed).toHaveBeenCalledTimes(4);

  // With `followDevice`, the page's mode is ignored. The result is dark as before, so the
  // listeners aren't called a fifth time.
  await theme.apply({ mode: 'light' }, true);
  device.dark = false;
  expect(changed).toHaveBeenCalledTimes(4);
  await theme.apply({ mode: 'dark' }, true);
  expect(theme.get().mode).toBe('light');
});

test('a stored theme keeps its own mode', async () => {
  const { theme, reload } = wardrobe({ stored: { sale: { name: 'sale', styles: null, mode: 'dark' } } });
  await theme.apply({ name: 'sale', mode: 'light' });
  expect(theme.get()).toMatchObject({ name: 'sale', mode: 'dark' });
  expect(reload).not.toHaveBeenCalled();
});

test('a theme that is missing is looked up once more after a reload', async () => {
  const { theme, find, reload, stored, report } = wardrobe();
  await theme.apply({ name: 'sale' });
  expect(theme.get().name).toBe('Pavo V1');
  // One call before the reload and one after it, which finds nothing either because this `reload`
  // does nothing.
  expect(find).toHaveBeenCalledTimes(2);

  reload.mockImplementation(async () => {
    stored.sale = { name: 'sale' };
  });
  await theme.apply({ name: 'sale' });
  expect(theme.get().name).toBe('sale');
  expect(report).not.toHaveBeenCalled();
});

test('a theme that can’t be read is reported and leaves the current one', async () => {
  // Unlike an unknown mode in a page's reference, one in a stored document makes reading fail.
  const { theme, report } = wardrobe({ stored: { sale: { name: 'sale', mode: 'Dark' } } });
  await theme.apply({ name: 'sale' });
  expect(theme.get().name).toBe('Pavo V1');
  expect(report).toHaveBeenCalledOnce();
});

test('the theme of a page that was left comes too late', async () => {
  const { theme } = wardrobe({ stored: { sale: { name: 'sale' } } });
  // Both calls raise the counter before either one finishes, so the stored theme of the first call
  // is dropped when it arrives.
  await Promise.all([theme.apply({ name: 'sale' }), theme.apply({ name: 'pavov1', mode: 'dark' })]);
  expect(theme.get()).toMatchObject({ name: 'Pavo V1', mode: 'dark' });
});
