/*
 * Checks that a page whose template is missing at first shows it once a later response names a new
 * version, without the test opening the page again.
 */
import { expect, test } from 'vitest';
import { configuration, startApp, startRequests } from './testing';

test('a page that waits for a new template gets it, whichever response first names the new version', async () => {
  const identity = { name: 'banner', version: '2' };
  const banner = { identity, value: { type: 'text', parameters: { text: 'New prices' } } };
  let newest = '1';
  const app = await startApp('/', {
    '/home': () =>
      Response.json({
        version: newest,
        render: [{ type: 'page', body: [{ template: { identity, parameters: [{}] } }] }],
      }),
    // Contains no templates while `newest` is '1', although the page already asks for version 2 of
    // the banner.
    [`${startRequests[0]}`]: () => {
      const save = { ...configuration(`${location.origin}/api`), payloadTemplates: newest === '2' ? [banner] : [] };
      return Response.json({ version: newest, lifeTime: 3600, action: { save } });
    },
    '/check': () => Response.json({ version: newest }),
  });
  // A reported error that mentions the banner shows that the page has already missed its template.
  // If `newest` changed earlier, the test could pass without any waiting page.
  const templates = () => app.reported.mock.calls.filter(([error]) => /banner/.test(String(error)));
  await expect.poll(templates).not.toEqual([]);
  newest = '2';
  const check = { url: `${location.origin}/api/check`, method: 'get', parameters: {}, skipCache: true };
  await app.network.request(check);
  await expect.poll(() => app.element.textContent).toContain('New prices');
  await app.close();
});
