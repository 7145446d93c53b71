import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { serve } from './server';

test('while the app is built anew the shop goes on', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const server = await serve({ port: 0, pages: undefined, app: '/not/built' });
  const ask = async (path: string) => {
    const { port } = server.address() as AddressInfo;
    return (await fetch(`http://localhost:${port}${path}`)).status;
  };
  expect([await ask('/'), await ask('/api/shop/home')]).toEqual([500, 200]);
  server.close();
});
