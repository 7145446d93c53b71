import { createElement, type ReactNode } from 'react';
import type { Layer } from '../../engine/overlays/layer';
import { isTrue, storedLocale } from '../../platform/settings';
import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import type { AppServices } from '../appServices';
import { readClaims } from '../session/claims';
import { askWhenIdle } from './askWhenIdle';
import { Banner, type BannerData, type CategoryAnswers, readBannerData } from './Banner';
import { ConsentSheet } from './ConsentSheet';
import { type Choice, mergeChoices, omitUndecidedPurposes } from './choices';
import { consentConfig, fetchCulture } from './consentService';
import { Preferences } from './Preferences';
import {
  bannerKey,
  isBannerDue,
  isConsentRequired,
  preferencesKey,
  readCategoryAnswers,
  storeCategoryAnswers,
} from './permissions';
import { allChoices, preferenceTexts, purposesWithChoices } from './purposes';
import {
  choicesOnPhone,
  expandChoicesForAll,
  mergeWithService,
  queueChoiceForAll,
  queueChoices,
  sendUnsentReceipts,
} from './sendReceipts';

/**
 * What the consent service knows of the app, by language and country. However many ask, it is asked once; a failure is
 * not kept.
 */
const cultureRequests = new Map<string, Promise<JsonMap>>();
/** So long its answer holds, in milliseconds: an app may stay open for days. */
const cultureLifetimeMs = 3_600_000;

function loadCulture({ sections, device }: AppServices): Promise<JsonMap> {
  const { language: tag = '', country } = storedLocale(device.store);
  const language = tag.slice(0, 2);
  const key = `${language} ${country}`;
  const before = cultureRequests.get(key);
  if (before) return before;
  const asking = sections
    .readFresh('privacy_config')
    .then((section) => fetchCulture(language, consentConfig(section, device.store)));
  cultureRequests.set(key, asking);
  const forget = () => void cultureRequests.delete(key);
  asking.then(() => setTimeout(forget, cultureLifetimeMs), forget);
  return asking;
}

/** Whether consent is asked for where the shopper is. */
export async function isConsentManaged({ sections, device }: AppServices): Promise<boolean> {
  return isConsentRequired(await sections.readFresh('privacy_config'), device.store);
}

/** Shows the banner to those who let themselves be asked, once for each use of their data. */
export async function showBannerIfDue(app: AppServices, isRequestedByShopper = false): Promise<void> {
  if (!isBannerDue(app)) return;
  const banner = loadBannerData(app).then((data) => {
    const uses = data?.categories.map(({ id }) => id);
    return isBannerDue(app, uses) ? data : undefined;
  });
  await showSheet(
    app,
    { id: 'consent', isRequestedByShopper, isDue: async () => isBannerDue(app) },
    createBannerView(app, banner),
  );
}

/** For shoppers who want to change their mind. */
export async function showBanner(app: AppServices): Promise<void> {
  await showSheet(app, { id: 'consent', isRequestedByShopper: true }, createBannerView(app, loadBannerData(app)));
}

async function loadBannerData(app: AppServices): Promise<BannerData | undefined> {
  return (await isConsentManaged(app)) ? readBannerData(await loadCulture(app)) : undefined;
}

async function createBannerView(
  { device: { store }, consentChanges }: AppServices,
  banner: Promise<BannerData | undefined>,
) {
  const data = await banner;
  if (!data) return undefined;
  return ({ close }: Layer) => {
    const answer = (answers: CategoryAnswers) => {
      storeCategoryAnswers(store, answers);
      store.write(bannerKey, 'true');
      close();
      consentChanges.notify();
    };
    return createElement(Banner, { data, chosen: readCategoryAnswers(store), onAnswer: answer });
  };
}

/** Lets people who are signed in choose how they want to hear of the shop, when there is something to choose. */
export async function showPreferences(app: AppServices, isRequestedByShopper = true): Promise<void> {
  const identifier = await shopperIdentifier(app);
  if (identifier === undefined) return;
  const isDue = async () =>
    !isTrue(app.device.store.read(preferencesKey)) && (await shopperIdentifier(app)) === identifier;
  await showSheet(app, { id: 'preferences', isRequestedByShopper, isDue }, createPreferencesView(app, identifier));
}

async function createPreferencesView(app: AppServices, identifier: string) {
  if (!(await isConsentManaged(app))) return undefined;
  const culture = await loadCulture(app);
  const texts = preferenceTexts(culture);
  const choices = await loadChoices(identifier, culture, app);
  const purposes = purposesWithChoices(culture, choices);
  if (texts.title === '' || purposes.length === 0) return undefined;
  return ({ close }: Layer) => {
    const save = async (changes: readonly Choice[]) => {
      // First it is safe, then the sheet goes. Of each purpose the service keeps only what it has heard last.
      await queueChoices(app.device, identifier, omitUndecidedPurposes(mergeChoices(choices, changes)));
      close();
      await sendChoices(app);
    };
    const onSave = (changes: readonly Choice[]) => void save(changes).catch(app.report);
    return createElement(Preferences, { texts, purposes, onSave });
  };
}

/** Consents to everything, or to nothing. */
export async function consentToAllOrNothing(enabled: boolean, app: AppServices): Promise<void> {
  const identifier = await shopperIdentifier(app);
  if (identifier === undefined) return;
  await queueChoiceForAll(app.device, identifier, enabled ? 1 : 0);
  sendChoices(app).catch(app.report);
}

/** Sends what waits, also from earlier days. What can't be sent now goes out with the next start or network. */
export async function sendChoices(app: AppServices): Promise<void> {
  const { device, sections, report } = app;
  if (!device.isOnline()) return;
  await expandChoicesForAll(device, async () => allChoices(await loadCulture(app)));
  const config = consentConfig(await sections.readFresh('privacy_config'), device.store);
  const rest = await sendUnsentReceipts(device, () => shopperIdentifier(app), config);
  if (rest > 0) setTimeout(() => sendChoices(app).catch(report), rest);
}

async function loadChoices(identifier: string, culture: JsonMap, app: AppServices): Promise<readonly Choice[]> {
  const { device, sections, report } = app;
  const all = allChoices(culture);
  await expandChoicesForAll(device, async () => all);
  const config = consentConfig(await sections.readFresh('privacy_config'), device.store);
  return mergeWithService(device, identifier, all, config).catch(async (error) => {
    report(error);
    return (await choicesOnPhone(device.secrets, identifier, all)).choices;
  });
}

async function shopperIdentifier({ session }: AppServices): Promise<string | undefined> {
  const tokens = await session.readTokens();
  return tokens && (readClaims(tokens.token).sub || undefined);
}

interface Question {
  readonly id: string;
  /** Others are asked at a quiet moment, if the question is still due by then. */
  readonly isRequestedByShopper: boolean;
  readonly isDue?: () => Promise<boolean>;
}

/** So long shoppers wait without a sign that something comes, in milliseconds. */
const maxWaitMs = 300;

/** It fails when the shopper wants to be asked and the consent service doesn't answer. */
async function showSheet(
  app: AppServices,
  { id, isRequestedByShopper, isDue = async () => true }: Question,
  coming: Promise<((layer: Layer) => ReactNode) | undefined>,
): Promise<void> {
  const late = delay(maxWaitMs).then(() => 'late' as const);
  const view = await (isRequestedByShopper ? Promise.race([coming, late]) : coming);
  if (!view) return;
  const open = () =>
    app.navigation.openOverlay({
      id,
      modal: true,
      view: (layer) =>
        createElement(ConsentSheet, {
          content: view === 'late' ? coming.then((come) => come?.(layer)).catch(() => undefined) : view(layer),
          // Whoever is asked by the app answers; whoever has opened it may leave all as it is.
          onDismiss: isRequestedByShopper || id === 'preferences' ? layer.close : undefined,
        }),
    });
  if (!isRequestedByShopper) return askWhenIdle({ id, isDue, show: open }, app);
  const ground = open();
  let isThere = false;
  try {
    isThere = (await coming) !== undefined;
  } finally {
    if (!isThere) ground.close();
  }
}
