import { readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import type { AppServices } from '../appServices';
import { isClosedByBackButton, isPage, type Navigation, waitForChange } from '../navigation/navigation';

/** A question that the app asks by itself, and not in response to something that the shopper did. */
interface Question {
  readonly id: string;
  /** Whether the question still has to be asked. This is checked again just before the question appears. */
  readonly isDue: () => boolean | Promise<boolean>;
  readonly show: () => void;
}

/**
 * Asks a question when the shopper is on the home page or entrance page and nothing covers that page. Several questions
 * are asked one after the other, and each only once. Resolves when the question was answered, or is no longer due.
 */
export function askOnStartPageAfterOtherQuestions(question: Question, app: AppServices): Promise<void> {
  const { openQuestions } = app.lifecycle;
  const sameQuestion = openQuestions.get(question.id);
  if (sameQuestion) return sameQuestion;
  const earlierQuestions = Promise.allSettled(openQuestions.values());
  const asking = earlierQuestions
    .then(() => askOnStartPage(question, app))
    .finally(() => openQuestions.delete(question.id));
  openQuestions.set(question.id, asking);
  return asking;
}

/** Waits until nothing covers the start page, and shows the question there. Resolves when it was answered. */
async function askOnStartPage({ isDue, show }: Question, app: AppServices): Promise<void> {
  await app.lifecycle.sessionSettled;
  let isShown = false;
  while (!isShown) {
    await waitForStartPage(app);
    // In the meantime, the shopper may have answered the question in another tab.
    if (!(await isDue())) return;
    // The shopper may have opened another page during this check. In that case, ask when the start page is on top
    // again.
    if (isStartPageUncovered(app)) isShown = await showOverCurrentPage(show, app);
  }
  await waitForAnswer(isDue, app);
}

/**
 * Shows a question over the current start page. Resolves to false if another start page opens before the question
 * appears.
 */
async function showOverCurrentPage(show: () => void, app: AppServices): Promise<boolean> {
  const { navigation } = app;
  const page = navigation.currentPage?.id;
  show();
  while (isStartPageUncovered(app) && navigation.currentPage?.id === page) await waitForChange(navigation);
  return !isStartPageUncovered(app);
}

/** Resolves when the dialog or page with the question is closed. */
async function waitForAnswer(isDue: Question['isDue'], { navigation, consentChanges }: AppServices): Promise<void> {
  const question = navigation.stack.findLast(isClosedByBackButton);
  // Closes the question here, too, if the shopper has answered it in another tab.
  const stopListening = consentChanges.add(async () => {
    if (question && !(await isDue())) navigation.closeOverlayOrPageUnlessLast(question.id);
  });
  while (navigation.stack.findLast(isClosedByBackButton) !== navigation.currentPage) await waitForChange(navigation);
  stopListening();
}

async function waitForStartPage(app: AppServices): Promise<void> {
  while (!isStartPageUncovered(app)) await waitForChange(app.navigation);
}

function isStartPageUncovered({ navigation, device }: AppServices): boolean {
  const { home, entrance } = readHomeAndSpecialPagePaths(device.store);
  const [page, ...above] = navigation.stack.filter(isClosedByBackButton);
  return page !== undefined && isPage(page) && [home, entrance].includes(page.path) && above.length === 0;
}

/** Resolves when the shopper has opened another page. */
export async function waitForNextPage(navigation: Navigation): Promise<void> {
  const page = navigation.currentPage?.id;
  while (navigation.currentPage?.id === page) await waitForChange(navigation);
}
