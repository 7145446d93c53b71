/*
 * Starts the server with an app folder that doesn't exist: reading the HTML file fails with 500,
 * while the backend still answers 200.
 */
import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { startServer } from './server';

test('the backend still responds while the files of the app are missing', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const server = await startServer({ port: 0, pagesFolder: undefined, app: '/not/built' });
  const ask = async (path: string) => {
    // Port 0 lets the system choose a free port.
    const { port } = server.address() as AddressInfo;
    return (await fetch(`http://localhost:${port}${path}`)).status;
  };
  expect([await ask('/'), await ask('/api/shop/home')]).toEqual([500, 200]);
  server.close();
});
