import { expect } from 'vitest';
import { emptyResult } from '../engine/actions/response';
import type { BackendCall } from '../network/network';
import { delay } from '../platform/timeLimits';
import type { JsonMap } from '../records/codecs';
import { advanceTime, openTestShop, textNode } from './testShop';

/** Helpers for tests that press a few buttons in a shop with one page. */

export const post = (url: string, more = {}) => ({ type: 'post', url, ...more });
export const set = (targetId: string, path: string, value: unknown) => ({
  targetId,
  path,
  expression: { operation: 'set', value },
});
export const state = (id: string, values: JsonMap) => ({
  id,
  contextData: Object.entries(values).map(([path, value]) => ({ path, value })),
});

export const days = ['Friday', 'Saturday', 'Sunday'] as const;
export const radios = days.map((value) => ({ value, selectedValue: '', label: value }));

/** The result of a request, and the time until it arrives, in milliseconds. */
type Answer = Partial<typeof emptyResult> & { readonly takes?: number };

/**
 * Opens a test shop with a single page, which shows how often it has been requested. `responses` maps every other URL
 * to a function that creates its response.
 */
export async function openOnePageShop(
  body: (visit: number) => readonly object[],
  responses: Readonly<Record<string, (heard: BackendCall['parameters']) => Answer>>,
) {
  let visits = 0;
  const screen = await openTestShop(async ({ url, parameters }) => {
    const { takes = 100, ...result } = responses[url]?.(parameters) ?? {};
    await delay(takes);
    if (responses[url]) return { ...emptyResult, ...result };
    visits++;
    return { ...emptyResult, render: { type: 'page', body: [textNode('visits', `Visit ${visits}`), ...body(visits)] } };
  });
  await advanceTime(1000);
  // Closes the dialog that asks for consent to tracking.
  screen.navigation.closeOverlays();
  await advanceTime(0);
  const find = <E extends HTMLElement>(selector: string) => screen.all<E>(selector)[0];
  const press = async (selector: string, time = 1000) => {
    expect(find(selector)).toBeDefined();
    find(selector)?.click();
    await advanceTime(time);
  };
  /** Returns the chosen day. */
  const day = () => days[screen.all<HTMLInputElement>('[type=radio]').findIndex(({ checked }) => checked)];
  const choose = async (value: (typeof days)[number]) => {
    screen.all('[type=radio]')[days.indexOf(value)]?.click();
    await advanceTime(300);
    expect(day()).toBe(value);
  };
  return { ...screen, find, press, day, choose, visits: () => visits };
}
