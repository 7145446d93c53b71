import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawPage } from '../testing';

const label = (text: string) => ({ type: 'text', parameters: { text } });

test('a tab is named and counted for those who listen, and a tap says which one it was', async () => {
  const item = (parameters: object) => ({ key: 'item', parameters: { icon: { iconName: 'home' }, ...parameters } });
  const children = [item({ semanticLabel: 'Home' }), item({ semanticLabel: 'Cart', counter: 128 }), item({})];
  const actions = [{ url: '/home' }, { url: '/cart', parameters: { index: 'basket' } }];
  const bottomBar = { type: 'bottomBar', key: 'x', parameters: { children, actions } };
  const { element, find, runs, remove } = drawPage({ type: 'page', body: [], bottomBar });
  const selected = () => element.querySelector('[aria-current=page]')?.getAttribute('data-testid');
  expect(selected()).toBe('x_gesture_detector_0');
  await expect.element(find('x_gesture_detector_1')).toHaveAccessibleName('Cart 99+');
  for (const tab of [1, 1, 2]) await userEvent.click(find(`x_gesture_detector_${tab}`));
  expect(selected()).toBe('x_gesture_detector_2');
  expect(runs.map(({ action, event }) => [event.input, action.parameters])).toEqual([
    ['1', { index: 'basket' }],
    ['1', { index: 'basket' }],
  ]);
  remove();
});

test('title and arrow of a top bar open its choices, and the one tapped is told', async () => {
  const selectorItems = [label('Home'), { type: 'button', parameters: { text: 'Office', onTap: { url: '/no' } } }];
  const parameters = { title: 'To', selectorItems, selectorAction: { url: '/to' } };
  const { element, runs, remove } = drawPage({
    type: 'page',
    appBar: { type: 'appBar', key: 'x', parameters },
    body: [],
  });
  await expect.poll(() => element.querySelector('[data-testid=x_selector]')).not.toBeNull();
  element.querySelector<HTMLElement>('[data-testid=x_title_text]')?.click();
  const dialog = () => element.querySelector('[role=dialog], dialog');
  await expect.poll(() => dialog()?.textContent).toContain('Office');
  [...(dialog()?.querySelectorAll('button') ?? [])].find(({ textContent }) => textContent === 'Office')?.click();
  expect(runs.map(({ action, event }) => [action.url, event.values])).toEqual([['/to', { selectedItem: '1' }]]);
  await expect.poll(dialog).toBeNull();
  remove();
});
