import { readSpecialRoutes } from '../../network/specialRoutes';
import { changeOf, isPage, type Navigation, takesPart } from '../navigation/navigation';
import type { AppParts } from '../parts';

/** Something that the app asks by itself. */
interface Question {
  readonly id: string;
  /** Whether it still is to be asked when its turn has come. */
  readonly isDue: () => boolean | Promise<boolean>;
  readonly show: () => void;
}

/** Those that wait or lie over the page, in their order. */
const waiting = new WeakMap<Navigation, ReadonlyMap<string, Promise<void>>>();

/**
 * One question after the other, and only where the shopper begins, with nothing over that page: whoever has gone on, or
 * come with a link, is asked when they are back. It ends when the question is answered, or no longer due.
 */
export function askInTurn(question: Question, app: AppParts): Promise<void> {
  const { navigation } = app;
  const others = waiting.get(navigation) ?? new Map<string, Promise<void>>();
  const known = others.get(question.id);
  if (known) return known;
  const asking = Promise.allSettled(others.values()).then(() => ask(question, app));
  waiting.set(navigation, new Map([...others, [question.id, asking]]));
  return asking.finally(() => {
    const left = [...(waiting.get(navigation) ?? [])].filter(([id]) => id !== question.id);
    waiting.set(navigation, new Map(left));
  });
}

async function ask({ isDue, show }: Question, app: AppParts): Promise<void> {
  const { navigation, life, consentChanges } = app;
  await life.settled;
  while (true) {
    await quietMoment(app);
    if (!(await isDue())) return;
    if (!isQuiet(app)) continue;
    const page = navigation.current?.id;
    show();
    while (isQuiet(app) && navigation.current?.id === page) await changeOf(navigation);
    // With a page that has begun anew the question is lost, and asked again.
    if (!isQuiet(app)) break;
  }
  const asked = navigation.entries.findLast(takesPart);
  // Whoever answers in one tab is asked in none of the others.
  const stopListening = consentChanges.add(async () => {
    if (asked && !(await isDue())) navigation.close(asked.id);
  });
  while (navigation.entries.findLast(takesPart) !== navigation.current) await changeOf(navigation);
  stopListening();
}

async function quietMoment(app: AppParts): Promise<void> {
  while (!isQuiet(app)) await changeOf(app.navigation);
}

function isQuiet({ navigation, device }: AppParts): boolean {
  const { home, entrance } = readSpecialRoutes(device.store);
  const [page, ...above] = navigation.entries.filter(takesPart);
  return page !== undefined && isPage(page) && [home, entrance].includes(page.path) && above.length === 0;
}

/** Ends when the shopper has gone on to another page. */
export async function nextPage(navigation: Navigation): Promise<void> {
  const here = navigation.current?.id;
  while (navigation.current?.id === here) await changeOf(navigation);
}
