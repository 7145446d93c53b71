import { expect, onTestFinished, test, vi } from 'vitest';
import { startApp } from './testing';

test('when the app goes to the background, only the latest text of a field is sent', async () => {
  const post = (name: string) => ({ type: 'post', url: `${location.origin}/api/${name}` });
  const body = [
    { type: 'toggle', key: 'gift', parameters: { onChanged: post('gift') } },
    // The action runs when the field gets the focus, and again when it loses the focus.
    { type: 'inputTextArea', key: 'note', parameters: { formId: 'note', onFocusChange: post('note') } },
  ];
  const { element, requests, close } = await startApp('/home', {
    '/home': () => Response.json({ render: [{ type: 'page', body }] }),
    '/gift': () => new Promise(() => {}),
  });
  const sent = (name: string) => requests.filter(({ url }) => url.endsWith(`/api/${name}`));
  const field = () => element.querySelector('textarea');
  const giftSwitch = () => element.querySelector<HTMLElement>('[role=switch]');
  // The code of the two components may arrive one after the other.
  await expect.poll(() => field() && giftSwitch()).not.toBeNull();
  giftSwitch()?.click();
  await expect.poll(() => sent('gift').length).toBe(1);
  // The first request of the field waits for the response to the switch.
  field()?.focus();
  document.execCommand('insertText', false, 'Ring twice');
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  onTestFinished(() => isHidden.mockRestore());
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(() => sent('note').length).toBeGreaterThan(0);
  const texts = await Promise.all(sent('note').map(async (request) => (await request.clone().formData()).get('note')));
  expect(texts).toEqual(['Ring twice']);
  await close();
});
