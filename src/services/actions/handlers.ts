import { actions as firstPage } from '../appActions/firstPage';
import type { AppAction } from './action';
import type { Handler } from './handler';

type Actions = Readonly<Record<string, AppAction>>;

/** Each of these files loads when a page first asks for one of its actions. Until then the app knows only their names. */
const later = import.meta.glob<Actions>(['../appActions/*.ts', '!../appActions/firstPage.ts', '!**/*.test.ts'], {
  import: 'actions',
});
const names = import.meta.glob<string[]>(['../appActions/*.ts', '!../appActions/firstPage.ts', '!**/*.test.ts'], {
  eager: true,
  import: 'default',
  query: '?types',
});

const files = new Map<string, () => Promise<Actions>>([
  ...Object.keys(firstPage).map((name) => [name, async () => firstPage] as const),
  ...Object.entries(later).flatMap(([file, load]) => (names[file] ?? []).map((name) => [name, load] as const)),
]);

/** What pages can ask the app for by name. */
export const actionNames: readonly string[] = [...files.keys()];

export async function findAction(name: string): Promise<AppAction | undefined> {
  return (await files.get(name)?.())?.[name];
}

export const handlers: Readonly<Record<string, Handler>> = Object.fromEntries(
  actionNames.map((name) => [name, async (request, app) => (await findAction(name))?.run(request, app)]),
);
