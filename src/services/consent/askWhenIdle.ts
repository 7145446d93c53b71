import { readSpecialRoutes } from '../../network/specialRoutes';
import type { AppServices } from '../appServices';
import { isInHistory, isPage, type Navigation, waitForChange } from '../navigation/navigation';

/** Something that the app asks by itself. */
interface Question {
  readonly id: string;
  /** Whether it still is to be asked when its turn has come. */
  readonly isDue: () => boolean | Promise<boolean>;
  readonly show: () => void;
}

/** Those that wait or lie over the page, in their order. */
const openQuestions = new WeakMap<Navigation, ReadonlyMap<string, Promise<void>>>();

/**
 * One question after the other, and only where the shopper begins, with nothing over that page: whoever has gone on, or
 * come with a link, is asked when they are back. It ends when the question is answered, or no longer due.
 */
export function askWhenIdle(question: Question, app: AppServices): Promise<void> {
  const { navigation } = app;
  const others = openQuestions.get(navigation) ?? new Map<string, Promise<void>>();
  const known = others.get(question.id);
  if (known) return known;
  const asking = Promise.allSettled(others.values()).then(() => askOnStartPage(question, app));
  openQuestions.set(navigation, new Map([...others, [question.id, asking]]));
  return asking.finally(() => {
    const left = [...(openQuestions.get(navigation) ?? [])].filter(([id]) => id !== question.id);
    openQuestions.set(navigation, new Map(left));
  });
}

async function askOnStartPage({ isDue, show }: Question, app: AppServices): Promise<void> {
  const { navigation, lifecycle, consentChanges } = app;
  await lifecycle.sessionSettled;
  while (true) {
    await waitForStartPage(app);
    if (!(await isDue())) return;
    if (!isStartPageUncovered(app)) continue;
    const page = navigation.current?.id;
    show();
    while (isStartPageUncovered(app) && navigation.current?.id === page) await waitForChange(navigation);
    // With a page that has begun anew the question is lost, and asked again.
    if (!isStartPageUncovered(app)) break;
  }
  const asked = navigation.entries.findLast(isInHistory);
  // Whoever answers in one tab is asked in none of the others.
  const stopListening = consentChanges.add(async () => {
    if (asked && !(await isDue())) navigation.close(asked.id);
  });
  while (navigation.entries.findLast(isInHistory) !== navigation.current) await waitForChange(navigation);
  stopListening();
}

async function waitForStartPage(app: AppServices): Promise<void> {
  while (!isStartPageUncovered(app)) await waitForChange(app.navigation);
}

function isStartPageUncovered({ navigation, device }: AppServices): boolean {
  const { home, entrance } = readSpecialRoutes(device.store);
  const [page, ...above] = navigation.entries.filter(isInHistory);
  return page !== undefined && isPage(page) && [home, entrance].includes(page.path) && above.length === 0;
}

/** Ends when the shopper has gone on to another page. */
export async function waitForNextPage(navigation: Navigation): Promise<void> {
  const here = navigation.current?.id;
  while (navigation.current?.id === here) await waitForChange(navigation);
}
