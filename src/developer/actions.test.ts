/*
 * Runs the action that changes the backend, first directly from the developer actions and then by
 * name through the app, which must ignore it.
 */
import { expect, test } from 'vitest';
import { testApp } from '../services/testing';
import { createDeveloperActions } from './actions';
import { createDeveloperTools } from './developerTools';

const newUrl = ' https://mine.example/core ';

test('developers can restart the app with another backend', async () => {
  const app = await testApp();
  const tools = createDeveloperTools();
  const { chosenBackend } = tools;
  const begin = createDeveloperActions(tools)['action:update_base_url'];
  await begin?.run({ parameters: { newUrl: '/core' } }, app);
  expect(chosenBackend).toEqual({});
  const result = await begin?.run({ parameters: { newUrl, header: 'mine' } }, app);
  expect(chosenBackend).toEqual({ configurationUrl: 'https://mine.example/core', serviceId: 'mine' });
  expect(result?.goTo).toBeDefined();
});

// The kept city and the empty request list show that nothing was deleted or loaded again.
test('builds for shoppers ignore the action that changes the backend', async () => {
  const app = await testApp();
  app.device.store.write('city', 'Cali');
  await app.run('action:update_base_url', { newUrl });
  expect(app.device.store.read('city')).toBe('Cali');
  expect(app.backendRequests()).toEqual([]);
});
