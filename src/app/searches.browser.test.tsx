import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Random } from '../../tests/random';
import { delay } from '../platform/timeLimits';
import {
  advanceTime,
  openTestShopBehindNetwork,
  type Screen,
  seeds,
  type TestRequest,
  type TestResponse,
} from './testShop';

/*
 * Plays random shoppers who search with several controls and like some of the results. There is one list for all
 * controls, or one for each. The responses to likes don't know the search, and some searches fail or get lost. After
 * each round, the lists must match the controls and contain all likes, and the app must have stopped sending requests.
 */
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

type Values = Readonly<Record<string, string>>;

/** The values that the shopper can search for. A page begins with the first value of each list. */
const choices = { words: ['', 'fern', 'rose'], order: ['name', 'price', 'new'], size: ['all', 'small', 'large'] };
type Name = keyof typeof choices;
const names = Object.keys(choices) as Name[];
const defaults: Values = Object.fromEntries(names.map((name) => [name, choices[name][0] as string]));
const hearts = ['left', 'right'];

function column(nodeId: string, ...children: object[]) {
  return { type: 'column', parameters: { nodeId, children } };
}

/** The responses that a shop can give to a search: new lists, or a page whose controls show what was searched for. */
const responseTypes = ['lists', 'page', 'parameters'] as const;

/**
 * Creates a control. If the shop returns whole pages, the size is chosen with chips. Each chip sends only its own size,
 * and the response tells which chip is selected.
 */
function control(
  name: Name,
  key: string | undefined,
  responseType: (typeof responseTypes)[number],
  values: Values,
): object {
  const url = responseType === 'parameters' ? 'action:update_page_parameters' : `/look/${name}`;
  const ask = { type: 'get', url };
  const groupValue = values[name];
  if (name === 'words') {
    const text = responseType === 'lists' ? undefined : groupValue;
    return { type: 'search', key, parameters: { formId: name, text, onChanged: ask } };
  }
  if (name === 'size' && responseType !== 'lists') {
    const [, ...labels] = choices.size;
    const chips = labels.map((label) => {
      const onTap = { ...ask, parameters: { size: label } };
      const parameters = { label, formId: label, selected: label === groupValue, onTap };
      return { type: 'chip', key: key && label, parameters };
    });
    return { type: 'row', parameters: { children: chips } };
  }
  const radios = choices[name].map((value) => ({ value, label: value, selectedValue: '' }));
  const parameters = { formId: name, semanticLabel: name, groupValue, radios, onChanged: ask };
  return { type: 'radioGroup', key, parameters };
}

class Shop {
  readonly liked = new Set<string>();
  visits = 0;
  /** The searches that have succeeded once. They don't fail any more. */
  private readonly answeredSearches = new Set<string>();
  /** Whether all requests succeed. */
  isReliable = false;
  readonly responseType: (typeof responseTypes)[number];
  private readonly hasOneList: boolean;
  private readonly hasKeys: boolean;
  private readonly hasForm: boolean;

  constructor(
    private readonly random: Random,
    private readonly note: (what: string) => void,
  ) {
    this.responseType = random.of(responseTypes);
    this.hasOneList = this.responseType !== 'lists' || random.chance(0.5);
    this.hasKeys = random.chance(0.5);
    this.hasForm = random.chance(0.5);
  }

  readonly serve = async (visit: TestRequest): Promise<TestResponse | undefined> => {
    this.visits++;
    await delay(this.random.integerUpTo(1500));
    const search = JSON.stringify(visit);
    const isSearch = visit.path.startsWith('/look') || (this.responseType === 'parameters' && visit.path === '/home');
    const chance = this.isReliable || !isSearch || this.answeredSearches.has(search) ? 1 : this.random.next();
    if (chance > 0.2) this.answeredSearches.add(search);
    const answer = chance < 0.1 ? undefined : chance < 0.2 ? { responseCode: 422 } : this.answer(visit);
    const got = answer ? Object.keys(answer.action ?? answer) : 'nothing';
    this.note(`    shop: ${visit.path} ${JSON.stringify(visit.parameters)} gets ${got}`);
    await delay(this.random.integerUpTo(1500));
    return answer;
  };

  /** Returns the texts in the lists after a search for these values. */
  lists(values: Values): readonly string[] {
    const texts = names.map((name) => `${name} "${values[name]}" ${[...this.liked].sort()}`);
    return this.hasOneList ? [texts.join()] : texts;
  }

  private answer({ path, parameters }: TestRequest): TestResponse {
    const [, what, about = '', isLiked] = path.split('/');
    const values = { ...defaults, ...parameters };
    if (this.responseType !== 'lists') {
      const selectedChips = choices.size.filter((label) => parameters[label] === 'true');
      values.size = selectedChips.find((label) => label === parameters.size) ?? selectedChips[0] ?? 'all';
    }
    if (what === 'look' && this.responseType !== 'lists') return { render: [this.page(values)] };
    if (what === 'look') {
      const lists = this.draw(values);
      return this.partly(...(this.hasOneList ? lists : lists.slice(names.indexOf(about as Name)).slice(0, 1)));
    }
    if (what !== 'like') return { render: [this.page(this.responseType === 'parameters' ? values : defaults)] };
    if (isLiked === 'true') this.liked.add(about);
    else this.liked.delete(about);
    const lists = this.draw(defaults);
    const reload = { action: { reload: true } };
    if (this.responseType !== 'lists') return this.random.of([{ render: [this.page()] }, reload]);
    return this.random.of([
      this.partly(...lists),
      this.partly(column('lists', ...lists)),
      { render: [this.page()] },
      reload,
    ]);
  }

  private partly(...widgets: ReturnType<typeof column>[]): TestResponse {
    return {
      action: { partialUpdates: widgets.map((widget) => ({ targetNodeId: widget.parameters.nodeId, widget })) },
    };
  }

  private draw(values: Values) {
    return this.lists(values).map((text, index) =>
      column(`list ${index}`, { type: 'text', key: `found ${index}`, parameters: { text } }),
    );
  }

  private page(values = defaults): object {
    const likes = hearts.map((label) => {
      const [onTrue, onFalse] = [true, false].map((value) => ({ type: 'post', url: `/like/${label}/${value}` }));
      return { type: 'toggle', key: label, parameters: { label, value: this.liked.has(label), onTrue, onFalse } };
    });
    const controls = names.map((name) => control(name, this.hasKeys ? name : undefined, this.responseType, values));
    const form = { type: 'form', parameters: { children: controls } };
    return {
      type: 'page',
      body: [...(this.hasForm ? [form] : controls), ...likes, column('lists', ...this.draw(values))],
    };
  }
}

function read({ all }: Screen, name: Name): string {
  if (name === 'words') return all<HTMLInputElement>('input[type=search]')[0]?.value ?? '';
  if (name === 'size' && all('[aria-pressed]').length > 0) {
    return (
      all('[aria-pressed=true]')
        .map(({ textContent }) => textContent)
        .join() || 'all'
    );
  }
  const radios = all<HTMLInputElement>(`[aria-label=${name}] input`);
  return choices[name][radios.findIndex(({ checked }) => checked)] ?? '';
}

function set({ all }: Screen, name: Name, value: string): void {
  all(`[aria-label=${name}] input`)[choices[name].indexOf(value)]?.click();
  if (name === 'size') {
    const chip = value === 'all' ? '[aria-pressed=true]' : '[aria-pressed]';
    all(chip)
      .find(({ textContent }) => value === 'all' || textContent === value)
      ?.click();
  }
  if (name !== 'words') return;
  const [field] = all<HTMLInputElement>('input[type=search]');
  field?.focus();
  field?.select();
  document.execCommand(value ? 'insertText' : 'delete', false, value);
  field?.blur();
}

test.each(seeds)('seed %i', async (seed) => {
  const random = new Random(seed);
  const diary: string[] = [];
  const note = (what: string) => void diary.push(`${(Date.now() / 1000).toFixed(2).slice(-6)} s  ${what}`);
  const shop = new Shop(random, note);
  const screen = await openTestShopBehindNetwork(shop.serve);
  // Otherwise the app would ask for consent to tracking in a dialog over the page.
  screen.device.store.write('persistent:track_permission', 'disabled');
  await advanceTime(10_000);
  for (let round = 0; round < 4; round++) {
    for (let step = random.integerUpTo(6); step >= 0; step--) {
      const name = random.of(names);
      const place = random.integerUpTo(hearts.length - 1);
      const value = random.of(choices[name].filter((other) => other !== read(screen, name)));
      const likes = random.chance(0.4);
      note(likes ? `likes ${hearts[place]} or not` : `${name} "${value}"`);
      if (likes) screen.all('[role=switch]')[place]?.click();
      else set(screen, name, value);
      await advanceTime(random.of([0, 90, 300, 700, 1500, 4000]));
    }
    await advanceTime(10_000);
    shop.isReliable = true;
    for (let tries = 0; tries < 3; tries++) {
      screen.pages.resendFailedCallsAndReloadOutdatedPages();
      await advanceTime(10_000);
    }
    await vi.advanceTimersByTimeAsync(30_000);
    const { visits } = shop;
    await vi.advanceTimersByTimeAsync(30_000);
    const said = Object.fromEntries(names.map((name) => [name, read(screen, name)]));
    const found = screen.all('[data-testid^=found]').map(({ textContent }) => textContent);
    // An error on the search field means that its text was not searched for.
    if (screen.all('[id$=-error]:not(:empty)').length > 0) said.words = /words "(.*?)"/.exec(found.join())?.[1] ?? '';
    expect({ found, visits: shop.visits }, `\n${diary.splice(0).join('\n')}\n`).toEqual({
      found: shop.lists(said),
      visits,
    });
    shop.isReliable = false;
  }
  expect(screen.report).not.toHaveBeenCalled();
  screen.close();
});
