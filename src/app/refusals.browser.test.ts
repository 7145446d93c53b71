import { expect, test } from 'vitest';
import { itemCall } from '../engine/actions/call';
import { startApp } from './testing';

test.each<[answer: string, order: () => Response]>([
  ['an empty conflict', () => Response.json({}, { status: 409 })],
  ['a success that is none', () => Response.json({ responseCode: 400, action: {} })],
])('Whoever orders and gets %s is told that it did not work', async (_, order) => {
  const { pages, engine, messages, close } = await startApp('/', { '/cart': order });
  await expect.poll(() => pages.top?.content.page).toBeDefined();
  const action = `${location.origin}/api/cart`;
  void pages.top?.run(itemCall({ action, type: 'post', parameters: {} }, engine.states));
  await expect.poll(() => messages.current()?.status).toBe('error');
  close();
});
