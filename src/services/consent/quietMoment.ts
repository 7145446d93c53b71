import type { AppParts } from '../actions/handler';
import { isPage, type Navigation, takesPart } from '../navigation/navigation';
import { specialRoutes } from '../navigation/specialRoutes';

/**
 * The app asks something by itself only where the shopper begins, with nothing over that page. Whoever has gone on, or
 * come with a link, is asked when they are back. False when the question with this id is there already.
 */
export async function quietMoment({ navigation, device }: AppParts, id?: string): Promise<boolean> {
  while (true) {
    const { private: home, public: entrance } = specialRoutes(device.store);
    const [page, ...above] = navigation.entries.filter(takesPart);
    if (id && above.some((entry) => entry.id === id)) return false;
    if (page && isPage(page) && [home, entrance].includes(page.path) && above.length === 0) return true;
    await changeOf(navigation);
  }
}

/** Ends when the shopper has gone on to another page. */
export async function nextPage(navigation: Navigation): Promise<void> {
  const here = navigation.current?.id;
  while (navigation.current?.id === here) await changeOf(navigation);
}

function changeOf(navigation: Navigation): Promise<void> {
  return new Promise((resolve) => {
    const end = navigation.subscribe(() => {
      end();
      resolve();
    });
  });
}
