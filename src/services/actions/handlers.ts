import { unansweredResult } from '../../engine/actions/response';
import { actions as firstPage } from '../appActions/firstPage';
import type { AppAction } from './action';
import type { Handler } from './handler';

/** Each of these files loads when a page first asks for one of its actions. Until then the app knows only their names. */
const later = import.meta.glob<Readonly<Record<string, AppAction>>>(
  ['../appActions/*.ts', '!../appActions/firstPage.ts', '!**/*.test.ts'],
  { import: 'actions' },
);
const names = import.meta.glob<string[]>(['../appActions/*.ts', '!../appActions/firstPage.ts', '!**/*.test.ts'], {
  eager: true,
  import: 'default',
  query: '?types',
});

/** What pages can ask the app for by name. */
export const handlers: Readonly<Record<string, Handler>> = {
  ...handlersOf(firstPage),
  ...Object.fromEntries(
    Object.entries(later).flatMap(([file, load]) => (names[file] ?? []).map((name) => [name, loading(load, name)])),
  ),
};

export function handlersOf(actions: Readonly<Record<string, AppAction>>): Readonly<Record<string, Handler>> {
  return Object.fromEntries(Object.entries(actions).map(([name, { run }]) => [name, run]));
}

/** Whoever taps hears when the network has no answer, also when it is the app's own code that doesn't come. */
function loading(load: () => Promise<Readonly<Record<string, AppAction>>>, name: string): Handler {
  return async (request, app) => {
    const actions = await load().catch(app.report);
    return actions ? actions[name]?.run(request, app) : unansweredResult;
  };
}
