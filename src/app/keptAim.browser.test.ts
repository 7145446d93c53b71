/*
 * Replaces a remembered button with a new one and clicks at the same place at once. The click must
 * reach the new button only if its name is unchanged or a key pressed it, which `detail` 0 stands
 * for.
 */
import { expect, test } from 'vitest';
import type { PageContent } from '../engine/pages/PageContent';
import type { Content } from '../engine/pages/scaffold';
import { Listeners } from '../engine/state/listeners';
import { keepAim } from './keptAim';

const show = (name: string, around = '') => {
  document.body.innerHTML = `<div ${around}><button style="width: 100%; height: 40px">${name}</button></div>`;
};

test.each([
  ['does what it was meant for', 'Add cola', 1, true],
  ['presses nothing that has taken its place', 'Add wine', 1, false],
  ['is none when a key presses', 'Add wine', 0, true],
])('a tap just as the new first page comes %s', (_, name, detail, isPressed) => {
  const listeners = new Listeners();
  let shown = { remembered: {} } as Content;
  const content: Pick<PageContent, 'current' | 'subscribe'> = {
    current: () => shown,
    subscribe: (listener) => listeners.add(listener),
  };
  show('Add cola', 'data-remembered inert');
  keepAim(content);
  // Content without `remembered` makes `keepAim` note the names and places of the old buttons, so
  // they must still be in the document when the listeners are told.
  shown = {};
  listeners.tell();
  show(name);
  const button = document.querySelector('button') as HTMLElement;
  let presses = 0;
  button.onclick = () => presses++;
  button.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail, clientX: 40, clientY: 20 }));
  expect(presses).toBe(isPressed ? 1 : 0);
});
