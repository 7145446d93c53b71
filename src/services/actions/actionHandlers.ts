import { actions as firstPage } from '../appActions/firstPage';
import type { ActionHandler } from './actionHandler';
import type { AppAction } from './appAction';

type Actions = Readonly<Record<string, AppAction>>;

/**
 * Each of these modules is loaded when a page first runs one of its actions. Until then, the app only knows the names
 * of the actions.
 */
const lazyFiles = import.meta.glob<Actions>(['../appActions/*.ts', '!../appActions/firstPage.ts', '!**/*.test.ts'], {
  import: 'actions',
});
const namesByFile = import.meta.glob<string[]>(['../appActions/*.ts', '!../appActions/firstPage.ts', '!**/*.test.ts'], {
  eager: true,
  import: 'default',
  query: '?types',
});

const actionFiles = new Map<string, () => Promise<Actions>>([
  ...Object.keys(firstPage).map((name) => [name, async () => firstPage] as const),
  ...Object.entries(lazyFiles).flatMap(([file, load]) =>
    (namesByFile[file] ?? []).map((name) => [name, load] as const),
  ),
]);

/** The names of all app actions. */
export const actionNames: readonly string[] = [...actionFiles.keys()];

export async function findAction(name: string): Promise<AppAction | undefined> {
  return (await actionFiles.get(name)?.())?.[name];
}

export const handlers: Readonly<Record<string, ActionHandler>> = Object.fromEntries(
  actionNames.map((name) => [name, async (request, app) => (await findAction(name))?.run(request, app)]),
);
