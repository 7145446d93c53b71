import { toChangeId } from './changes';
import {
  calculateCartState,
  controlNamesByPath,
  getControlNameWithoutHouse,
  prependHouseName,
  searchControls,
  type Values,
} from './shopDocuments';
import type { ShopperKind } from './shopperKinds';
import type { SimulatedScreen } from './simulatedScreen';
import type { SimulatedShop } from './simulatedShop';

/**
 * Describes the controls that don't show what the shopper has chosen. A page must show the latest choices even while
 * requests are pending, or after the page was opened again.
 */
export function describeShownValuesShopperDidNotChoose(
  screen: SimulatedScreen,
  shop: SimulatedShop,
): readonly string[] {
  // In a shop with three pages, the shopper can open the same page twice. A choice on one copy may not have reached the
  // other copy yet, so the values can't be checked.
  if (shop.kind.pages === 'three') return [];
  return Object.entries(screen.unambiguousVisibleValues).flatMap(([name, shownValue]) => {
    const chosenFor = shop.memory.controlsByNumber.get(shownValue) ?? name;
    const faults = chosenFor === name ? [] : [`${name} shows what was chosen for ${chosenFor}`];
    return [...faults, ...describeReplacedChoice(name, shownValue, screen.path, shop)];
  });
}

/** Describes a control whose value differs from the one that the shopper has chosen on this page. */
function describeReplacedChoice(
  name: string,
  shownValue: string,
  path: string,
  shop: SimulatedShop,
): readonly string[] {
  const { latestChoices, expectedChoices } = shop.memory;
  const { value, location } = latestChoices.get(name) ?? {};
  // A choice in the tray or on another page may not have reached this page yet, so a difference is no fault.
  if (location !== path || value === shownValue) return [];
  // The app remembers only the values of inputs when a page is closed. "wrap" is set by a button, so its value is lost.
  if (getControlNameWithoutHouse(name) === 'wrap') return [];
  // If the chosen value was refused, lost, or replaced on another phone, the page may show another value.
  if (value !== expectedChoices.get(name) || shop.changedOnOtherPhone.has(name)) return [];
  return [`${path} shows ${name} ${shownValue}, but ${value} was chosen`];
}

/**
 * Describes where the top page disagrees with the shop's data: controls that show a different value than the shop has,
 * outdated search results, and totals that were calculated from outdated values.
 */
export function describeUnexpectedValuesOnScreen(screen: SimulatedScreen, shop: SimulatedShop): readonly string[] {
  // After a new sign-in, the app puts the shopper's values back into the inputs. The shop receives these restored
  // values only with the next order. Until then, the page must show the restored values, and not those of the shop.
  const expectedValues = { ...shop.storedValues, ...findRestoredValues(screen, shop) };
  const describeControlFaults = (controlName: string) => {
    if (controlName === shop.storedValues.soldOut) return describeSoldOutControl(controlName, screen);
    // The shop doesn't store searches, so the value of a search control is compared with the search results on the
    // page.
    if (searchControls.includes(controlName)) return describeOutdatedSearchResult(controlName, screen, shop);
    return describeWrongValue(controlName, expectedValues, screen, shop);
  };
  const controlNames = controlNamesByPath[shop.kind.pages][screen.path] ?? [];
  return [...controlNames.flatMap(describeControlFaults), ...describeWrongCartState(expectedValues, screen, shop.kind)];
}

/** Describes the entries of the page's state that contradict the values of the controls. */
function describeWrongCartState(
  controlValues: Values,
  { path, house, cartState }: SimulatedScreen,
  kind: ShopperKind,
): readonly string[] {
  // The page may not know yet how much of the stock other customers have bought, so this check uses the stock that the
  // page shows.
  const stockOnPage = Number(cartState?.get('stock'));
  return Object.entries(calculateCartState(controlValues, stockOnPage, kind, house))
    .filter(([name, value]) => cartState?.get(name) !== value)
    .map(([name, value]) => `${path} calculates with ${name} ${cartState?.get(name)} instead of ${value}`);
}

/**
 * Returns the values that were restored after a new sign-in. These values stay on the page until the next order sends
 * them.
 */
function findRestoredValues(screen: SimulatedScreen, shop: SimulatedShop): Values {
  const { unambiguousVisibleValues } = screen;
  return Object.fromEntries(
    [...shop.memory.unsentChoices].filter(([name, value]) => unambiguousVisibleValues[name] === value),
  );
}

function describeOutdatedSearchResult(
  controlName: string,
  screen: SimulatedScreen,
  shop: SimulatedShop,
): readonly string[] {
  const { path } = screen;
  const searchValue = screen.readControl(controlName);
  // Each search result shows the value that was searched for, such as "cola". In a searchable list, the result also
  // shows the value of the control "wrap", after a space: "cola yes".
  const [foundValue = '', wrap = shop.storedValues.wrap] = screen.readControl(`found ${controlName}`).split(' ');
  const faults: string[] = [];
  if (foundValue !== searchValue && !screen.showsThatValueWasRefused(controlName))
    faults.push(`${path} shows results for ${foundValue}, but ${controlName} is set to ${searchValue}`);
  if (wrap !== shop.storedValues.wrap)
    faults.push(`${path} shows the outdated value ${wrap} of "wrap" in a search result`);
  return faults;
}

/** The control of a product must be gone when the product is sold out. */
function describeSoldOutControl(controlName: string, screen: SimulatedScreen): readonly string[] {
  return screen.hasControl(controlName) ? [`${screen.path} still has ${controlName}, which is sold out`] : [];
}

/** Describes a control that doesn't show its expected value. */
function describeWrongValue(
  controlName: string,
  expectedValues: Values,
  screen: SimulatedScreen,
  shop: SimulatedShop,
): readonly string[] {
  const { path, house, prefixOfOpenTray } = screen;
  const isCoveredByTray = prefixOfOpenTray !== '' && !screen.hasControl(controlName);
  if (isCoveredByTray) return [];
  // If the shopper orders for several houses, each house has its own values.
  const name = prependHouseName(controlName, house);
  const expectedValue = expectedValues[name];
  const shownValue = screen.readControl(controlName);
  // A refused note stays in its field, so that the shopper can correct the note.
  const isRefusedNote = controlName === 'note' && shop.refusedChanges.has(toChangeId(name, shownValue));
  if (shownValue === expectedValue || isRefusedNote) return [];
  return [`${prefixOfOpenTray}${path} shows ${name} ${shownValue}, but the shop has stored ${expectedValue}`];
}

/** Describes the choices that the shop hasn't stored although there was no reason to refuse or delay them. */
export function describeChoicesLostWithoutReason(screen: SimulatedScreen, shop: SimulatedShop): readonly string[] {
  return [...shop.memory.expectedChoices]
    .filter(([name, value]) => shop.storedValues[name] !== value && !mayBeMissingInShop(name, value, screen, shop))
    .map(([name, value]) => `the shop hasn't stored ${name} ${value}`);
}

/** Whether there is a good reason why the shop hasn't stored a choice. */
function mayBeMissingInShop(name: string, value: string, screen: SimulatedScreen, shop: SimulatedShop): boolean {
  const { kind, memory, storedValues } = shop;
  const id = toChangeId(name, value);
  const isRefused = name === storedValues.soldOut || shop.refusedChanges.has(id);
  // After a restart, the app sends an unconfirmed change again, but only once. If this second request is lost, too, the
  // app gives up.
  const mayRestart = kind.appInBackground === 'may end' || kind.reloadsBrowser === true;
  const isLost = mayRestart && shop.lostChanges.has(id);
  // The shop receives some values only with the next order. Until then, the page must still show them.
  const waitsForOrder = memory.unsentChoices.has(name) && screen.unambiguousVisibleValues[name] === value;
  return isRefused || isLost || waitsForOrder;
}
