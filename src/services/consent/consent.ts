import { createElement, type ReactNode } from 'react';
import type { Layer } from '../../engine/overlays/layer';
import { readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import { isRecent } from '../../platform/isRecent';
import { isTrueIgnoringCase, readLocaleIfStored } from '../../platform/settings';
import { withTimeout } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import type { AppServices } from '../appServices';
import { readClaims } from '../session/claims';
import { Banner, type BannerData, type CategoryAnswers, readBannerData } from './Banner';
import { ConsentSheet } from './ConsentSheet';
import { type ContactChoice, mergeChoices, omitUndecidedPurposes } from './choices';
import { fetchTextsAndPurposes, readConsentServiceConfigAndCountry } from './consentService';
import { Preferences } from './Preferences';
import {
  bannerKey,
  isBannerDue,
  isConsentRequired,
  preferencesKey,
  readConsentAnswers,
  storeConsentAnswers,
} from './permissions';
import { createUndecidedContactChoices, listPurposesThatHaveChannels, readContactConsentDialogTexts } from './purposes';
import { askOnStartPageAfterOtherQuestions } from './questions';
import {
  expandUnsentChoicesForAllPurposes,
  fetchContactChoicesButKeepNewer,
  mergeSentAndUnsentChoicesIntoOptions,
  queueContactChoiceForAllPurposes,
  queueContactChoices,
  sendUnsentReceipts,
} from './sendReceipts';

/**
 * The latest request to the consent service. The response contains the texts to show, and the purposes that shoppers
 * can consent to.
 */
let latestTextsRequest:
  | { readonly locale: string; readonly at: number; readonly response: Promise<JsonMap> }
  | undefined;
/**
 * How long the texts and purposes are kept before they are loaded again. Without a limit, an app that stays open for
 * days would show old ones.
 */
const textsLifetimeMs = 3_600_000;

/** Loads the consent service's texts and purposes in the shopper's language, unless they were loaded recently. */
function loadTextsAndPurposes({ sections, device }: AppServices): Promise<JsonMap> {
  const { language: languageTag = '', country } = readLocaleIfStored(device.store);
  const language = languageTag.slice(0, 2);
  const locale = `${language} ${country}`;
  if (latestTextsRequest?.locale === locale && isRecent(latestTextsRequest.at, textsLifetimeMs))
    return latestTextsRequest.response;
  const response = sections
    .readAfterDueRefresh('privacy_config')
    .then((section) => fetchTextsAndPurposes(language, readConsentServiceConfigAndCountry(section, device.store)));
  latestTextsRequest = { locale, at: Date.now(), response };
  // After a failure, the next call tries again.
  response.catch(() => {
    latestTextsRequest = undefined;
  });
  return response;
}

/** Whether consent is required in the shopper's country. */
export async function isConsentRequiredInCountry({ sections, device }: AppServices): Promise<boolean> {
  return isConsentRequired(await sections.readAfterDueRefresh('privacy_config'), device.store);
}

/** Shows the consent banner if the shopper hasn't been asked about every use of their data yet. */
export async function askForConsent(app: AppServices, { isCausedByShopper = false }: CauseOptions = {}): Promise<void> {
  // Most shoppers have already answered the banner's question, so the banner isn't loaded for them.
  if (!isBannerDue(app)) return;
  const view = createBannerView(app, loadBannerDataIfDue(app));
  if (isCausedByShopper) await showSheet(app, 'consent', view);
  // Here, the app opens the banner without being asked. The shopper must answer, so the banner has no close button.
  else await askInSheet(app, { id: 'consent', isDue: () => isBannerDue(app), isClosable: false }, view);
}

/**
 * Returns undefined if the shopper has answered for every category that the consent service lists. The shop's settings
 * can list more categories, but the banner can't ask about those.
 */
async function loadBannerDataIfDue(app: AppServices): Promise<BannerData | undefined> {
  const data = await loadBannerData(app);
  const categoryIds = data?.categories.map(({ id }) => id);
  return isBannerDue(app, categoryIds) ? data : undefined;
}

/** Shows the consent banner to a shopper who wants to change their answers. */
export async function showConsentBannerIfCountryRequiresIt(app: AppServices): Promise<void> {
  await showSheet(app, 'consent', createBannerView(app, loadBannerData(app)));
}

async function loadBannerData(app: AppServices): Promise<BannerData | undefined> {
  return (await isConsentRequiredInCountry(app)) ? readBannerData(await loadTextsAndPurposes(app)) : undefined;
}

/**
 * Creates the content of the sheet that asks which uses of data the shopper allows. Undefined if there is nothing to
 * ask.
 */
async function createBannerView(
  { device: { store }, consentChanges }: AppServices,
  banner: Promise<BannerData | undefined>,
): Promise<SheetView | undefined> {
  const data = await banner;
  if (!data) return undefined;
  return ({ close }: Layer) => {
    const answer = (answers: CategoryAnswers) => {
      storeConsentAnswers(store, answers);
      store.write(bannerKey, 'true');
      close();
      consentChanges.notify();
    };
    return createElement(Banner, { data, chosen: readConsentAnswers(store), onAnswer: answer });
  };
}

/**
 * Asks how the shop may contact the shopper, on a page of the shop or on the app's own sheet. Resolves when the shopper
 * has answered.
 */
export async function askForContactPreferencesOnce(app: AppServices): Promise<void> {
  const { notificationPreference: pagePath, offline } = readHomeAndSpecialPagePaths(app.device.store);
  // Some shops have no page for contact preferences: its path is empty or leads to the offline page. For these shops,
  // the app asks in a sheet of its own.
  if (pagePath && pagePath !== offline) await openPreferencesPage(pagePath, app);
  else await showContactPreferences(app);
}

/**
 * Opens the page on which shoppers choose how the shop may contact them. Waits until the app's other questions at the
 * start, such as the one about consent, are answered. Resolves when the page is closed.
 */
async function openPreferencesPage(path: string, app: AppServices): Promise<void> {
  const isDue = async () => !isTrueIgnoringCase(app.device.store.read(preferencesKey)) && app.session.isSignedIn();
  const show = () => app.runOnPage({ action: path, type: 'navigation', parameters: {} });
  await askOnStartPageAfterOtherQuestions({ id: 'preferences', isDue, show }, app);
}

/** Shows the contact settings to a shopper who is signed in, if there is something to choose. */
export async function showContactPreferences(
  app: AppServices,
  { isCausedByShopper = false }: CauseOptions = {},
): Promise<void> {
  const identifier = await shopperIdentifier(app);
  if (identifier === undefined) return;
  const view = createPreferencesView(app, identifier);
  const isDue = async () =>
    !isTrueIgnoringCase(app.device.store.read(preferencesKey)) && (await shopperIdentifier(app)) === identifier;
  if (isCausedByShopper) await showSheet(app, 'preferences', view);
  else await askInSheet(app, { id: 'preferences', isDue, isClosable: true }, view);
}

/** Creates the content of the sheet with the contact settings. Undefined if there is nothing to choose. */
async function createPreferencesView(app: AppServices, identifier: string): Promise<SheetView | undefined> {
  if (!(await isConsentRequiredInCountry(app))) return undefined;
  const textsAndPurposes = await loadTextsAndPurposes(app);
  const texts = readContactConsentDialogTexts(textsAndPurposes);
  const choices = await loadContactChoices(identifier, createUndecidedContactChoices(textsAndPurposes), app);
  const purposes = listPurposesThatHaveChannels(textsAndPurposes, choices);
  if (texts.title === '' || purposes.length === 0) return undefined;
  return ({ close }: Layer) => {
    // Saving overwrites all earlier choices for a purpose, so the unchanged choices must be sent, too.
    const onSave = (changes: readonly ContactChoice[]) =>
      void saveChoicesAndClose(identifier, mergeChoices(choices, changes), close, app).catch(app.report);
    return createElement(Preferences, { texts, purposes, onSave });
  };
}

/** Stores the choices, closes the sheet, and sends the choices to the consent service. */
async function saveChoicesAndClose(
  identifier: string,
  choices: readonly ContactChoice[],
  close: () => void,
  app: AppServices,
): Promise<void> {
  // The choices are stored before the sheet closes, so that they can't get lost.
  await queueContactChoices(app.device, identifier, omitUndecidedPurposes(choices));
  close();
  await sendUnsentContactChoicesIfOnline(app);
}

/** Allows or forbids all ways of contact. */
export async function setAllContactChoices(enabled: boolean, app: AppServices): Promise<void> {
  const identifier = await shopperIdentifier(app);
  if (identifier === undefined) return;
  await queueContactChoiceForAllPurposes(app.device, identifier, enabled ? 1 : 0);
  sendUnsentContactChoicesIfOnline(app).catch(app.report);
}

/**
 * Sends the shopper's choices that the consent service hasn't received yet. If the latest choices were sent only
 * recently, sends these later. Rejects if sending fails. The choices then stay stored, and this function is called again
 * when the app starts or the network is back.
 */
export async function sendUnsentContactChoicesIfOnline(app: AppServices): Promise<void> {
  const { device, sections, report } = app;
  if (!device.isOnline()) return;
  // The service expects a choice for each way of contact. If the shopper has allowed or forbidden all of them at once,
  // the phone has stored only one choice, which is first copied to each of them.
  const loadAllOptions = async () => createUndecidedContactChoices(await loadTextsAndPurposes(app));
  await expandUnsentChoicesForAllPurposes(device, loadAllOptions);
  const section = await sections.readAfterDueRefresh('privacy_config');
  const config = readConsentServiceConfigAndCountry(section, device.store);
  const { retryAfterMs } = await sendUnsentReceipts(device, () => shopperIdentifier(app), config);
  if (retryAfterMs > 0) setTimeout(() => sendUnsentContactChoicesIfOnline(app).catch(report), retryAfterMs);
}

/**
 * Returns the shopper's choice for each option in `allOptions`. If the consent service can't be reached, returns the
 * choices that are stored on the phone.
 */
async function loadContactChoices(
  identifier: string,
  allOptions: readonly ContactChoice[],
  { device, sections, report }: AppServices,
): Promise<readonly ContactChoice[]> {
  // The phone may have stored one choice that covers all contact options. The sheet lists each option separately, so
  // the stored choice is first copied to every option.
  await expandUnsentChoicesForAllPurposes(device, () => allOptions);
  const config = readConsentServiceConfigAndCountry(await sections.readAfterDueRefresh('privacy_config'), device.store);
  const fromService = await fetchContactChoicesButKeepNewer(device, identifier, allOptions, config).catch(report);
  return fromService ?? (await mergeSentAndUnsentChoicesIntoOptions(device.secrets, identifier, allOptions)).choices;
}

async function shopperIdentifier({ session }: AppServices): Promise<string | undefined> {
  const tokens = await session.readStoredTokens();
  return tokens && (readClaims(tokens.token).sub || undefined);
}

interface CauseOptions {
  /**
   * Whether the sheet opens because of something that the shopper has just done. If not, the sheet waits until nothing
   * covers the start page, and then opens only if it is still needed.
   */
  readonly isCausedByShopper?: boolean;
}

/** How long to wait for the content before the sheet opens with a loading animation. */
const maxWaitMs = 300;

type SheetView = (layer: Layer) => ReactNode;

interface Question extends Omit<Sheet, 'view'> {
  /** Whether the question still has to be asked. This is checked again just before the sheet opens. */
  readonly isDue: () => boolean | Promise<boolean>;
}

/**
 * Shows a question in a sheet as soon as nothing covers the start page. This is for questions that the app asks by
 * itself, and not after a tap. If `view` resolves to undefined, there is nothing to ask, and no sheet opens. Rejects if
 * `view` rejects.
 */
async function askInSheet(
  app: AppServices,
  { isDue, ...sheet }: Question,
  view: Promise<SheetView | undefined>,
): Promise<void> {
  const loadedView = await view;
  if (!loadedView) return;
  const show = () => openSheet(app, { ...sheet, view: loadedView });
  await askOnStartPageAfterOtherQuestions({ id: sheet.id, isDue, show }, app);
}

/**
 * Opens a sheet that the shopper has asked for. If its content takes long to load, the sheet opens with a loading
 * animation.
 */
async function showSheet(app: AppServices, id: string, view: Promise<SheetView | undefined>): Promise<void> {
  const hasLoaded = await withTimeout(
    view.then(() => true),
    maxWaitMs,
  );
  if (!hasLoaded) return showSheetWhileLoading(app, id, view);
  const loadedView = await view;
  if (loadedView) openSheet(app, { id, view: loadedView, isClosable: true });
}

/**
 * Opens a sheet that shows a loading animation until its content is ready. Closes the sheet again if there is no
 * content, or if loading fails.
 */
async function showSheetWhileLoading(
  app: AppServices,
  id: string,
  view: Promise<SheetView | undefined>,
): Promise<void> {
  // React shows the loading animation until this promise resolves.
  const laterView: SheetView = (layer) => view.then((loadedView) => loadedView?.(layer)).catch(() => undefined);
  const layer = openSheet(app, { id, view: laterView, isClosable: true });
  let hasContent = false;
  try {
    hasContent = (await view) !== undefined;
  } finally {
    if (!hasContent) layer.close();
  }
}

interface Sheet {
  readonly id: string;
  readonly view: SheetView;
  readonly isClosable: boolean;
}

function openSheet({ navigation }: AppServices, { id, view, isClosable }: Sheet): Layer {
  return navigation.openOverlay({
    id,
    modal: true,
    view: (layer) =>
      createElement(ConsentSheet, { content: view(layer), onDismiss: isClosable ? layer.close : undefined }),
  });
}
