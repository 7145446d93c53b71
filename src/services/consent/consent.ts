import { createElement, type ReactNode } from 'react';
import type { Layer } from '../../engine/overlays/layer';
import { isTrue, storedLocale } from '../../platform/settings';
import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import type { AppParts } from '../parts';
import { claimsOf } from '../session/claims';
import { Banner, type BannerData, bannerData, type CategoryAnswers } from './Banner';
import { ConsentSheet } from './ConsentSheet';
import { type Choice, decided, withChanges } from './choices';
import { applicationData, consentConfig } from './consentService';
import { bannerKey, categoryAnswers, isBannerDue, isManaged, keepCategoryAnswers, preferencesKey } from './gate';
import { Preferences } from './Preferences';
import { allChoices, preferenceTexts, purposesOf } from './purposes';
import { askInTurn } from './questions';
import { choose, chooseWhole, ownChoices, sendWaiting, spellOut, synchronise } from './sending';

/**
 * What the consent service knows of the app, by language and country. However many ask, it is asked once; a failure is
 * not kept.
 */
const known = new Map<string, Promise<JsonMap>>();
/** So long its answer holds, in milliseconds: an app may stay open for days. */
const lifetime = 3_600_000;

function cultureOf({ sections, device }: AppParts): Promise<JsonMap> {
  const { language: tag = '', country } = storedLocale(device.store);
  const language = tag.slice(0, 2);
  const key = `${language} ${country}`;
  const before = known.get(key);
  if (before) return before;
  const asking = sections
    .read('privacy_config')
    .then((section) => applicationData(language, consentConfig(section, device.store)));
  known.set(key, asking);
  const forget = () => void known.delete(key);
  asking.then(() => setTimeout(forget, lifetime), forget);
  return asking;
}

/** Whether consent is asked for where the shopper is. */
export async function isConsentManaged({ sections, device }: AppParts): Promise<boolean> {
  return isManaged(await sections.read('privacy_config'), device.store);
}

/** Shows the banner to those who let themselves be asked, once for each use of their data. */
export async function showBannerIfNeeded(app: AppParts, isAskedFor = false): Promise<void> {
  if (!isBannerDue(app)) return;
  const banner = bannerOf(app).then((data) => {
    const uses = data?.categories.map(({ id }) => id);
    return isBannerDue(app, uses) ? data : undefined;
  });
  await show(app, { id: 'consent', isAskedFor, isDue: async () => isBannerDue(app) }, bannerView(app, banner));
}

/** For shoppers who want to change their mind. */
export async function showBanner(app: AppParts): Promise<void> {
  await show(app, { id: 'consent', isAskedFor: true }, bannerView(app, bannerOf(app)));
}

async function bannerOf(app: AppParts): Promise<BannerData | undefined> {
  return (await isConsentManaged(app)) ? bannerData(await cultureOf(app)) : undefined;
}

async function bannerView({ device: { store }, consentChanges }: AppParts, banner: Promise<BannerData | undefined>) {
  const data = await banner;
  if (!data) return undefined;
  return ({ close }: Layer) => {
    const answer = (answers: CategoryAnswers) => {
      keepCategoryAnswers(store, answers);
      store.write(bannerKey, 'true');
      close();
      consentChanges.notify();
    };
    return createElement(Banner, { data, chosen: categoryAnswers(store), onAnswer: answer });
  };
}

/** Lets people who are signed in choose how they want to hear of the shop, when there is something to choose. */
export async function showPreferences(app: AppParts, isAskedFor = true): Promise<void> {
  const identifier = await identifierOf(app);
  if (identifier === undefined) return;
  const isDue = async () => !isTrue(app.device.store.read(preferencesKey)) && (await identifierOf(app)) === identifier;
  await show(app, { id: 'preferences', isAskedFor, isDue }, preferencesView(app, identifier));
}

async function preferencesView(app: AppParts, identifier: string) {
  if (!(await isConsentManaged(app))) return undefined;
  const culture = await cultureOf(app);
  const texts = preferenceTexts(culture);
  const choices = await choicesOf(identifier, culture, app);
  const purposes = purposesOf(culture, choices);
  if (texts.title === '' || purposes.length === 0) return undefined;
  return ({ close }: Layer) => {
    const save = async (changes: readonly Choice[]) => {
      // First it is safe, then the sheet goes. Of each purpose the service keeps only what it has heard last.
      await choose(app.device, identifier, decided(withChanges(choices, changes)));
      close();
      await sendChoices(app);
    };
    const onSave = (changes: readonly Choice[]) => void save(changes).catch(app.report);
    return createElement(Preferences, { texts, purposes, onSave });
  };
}

/** Consents to everything, or to nothing. */
export async function chooseAll(enabled: boolean, app: AppParts): Promise<void> {
  const identifier = await identifierOf(app);
  if (identifier === undefined) return;
  await chooseWhole(app.device, identifier, enabled ? 1 : 0);
  sendChoices(app).catch(app.report);
}

/** Sends what waits, also from earlier days. What can't be sent now goes out with the next start or network. */
export async function sendChoices(app: AppParts): Promise<void> {
  const { device, sections, report } = app;
  if (!device.isOnline()) return;
  await spellOut(device, async () => allChoices(await cultureOf(app)));
  const config = consentConfig(await sections.read('privacy_config'), device.store);
  const rest = await sendWaiting(device, () => identifierOf(app), config);
  if (rest > 0) setTimeout(() => sendChoices(app).catch(report), rest);
}

async function choicesOf(identifier: string, culture: JsonMap, app: AppParts): Promise<readonly Choice[]> {
  const { device, sections, report } = app;
  const all = allChoices(culture);
  await spellOut(device, async () => all);
  const config = consentConfig(await sections.read('privacy_config'), device.store);
  return synchronise(device, identifier, all, config).catch(async (error) => {
    report(error);
    return (await ownChoices(device.secrets, identifier, all)).choices;
  });
}

async function identifierOf({ session }: AppParts): Promise<string | undefined> {
  const tokens = await session.tokens();
  return tokens && (claimsOf(tokens.token).sub || undefined);
}

interface Question {
  readonly id: string;
  /** Others are asked at a quiet moment, if the question is still due by then. */
  readonly isAskedFor: boolean;
  readonly isDue?: () => Promise<boolean>;
}

/** So long shoppers wait without a sign that something comes, in milliseconds. */
const moment = 300;

/** It fails when the shopper wants to be asked and the consent service doesn't answer. */
async function show(
  app: AppParts,
  { id, isAskedFor, isDue = async () => true }: Question,
  coming: Promise<((layer: Layer) => ReactNode) | undefined>,
): Promise<void> {
  const late = delay(moment).then(() => 'late' as const);
  const view = await (isAskedFor ? Promise.race([coming, late]) : coming);
  if (!view) return;
  const open = () =>
    app.navigation.cover({
      id,
      modal: true,
      view: (layer) =>
        createElement(ConsentSheet, {
          content: view === 'late' ? coming.then((come) => come?.(layer)).catch(() => undefined) : view(layer),
          // Whoever is asked by the app answers; whoever has opened it may leave all as it is.
          onDismiss: isAskedFor || id === 'preferences' ? layer.close : undefined,
        }),
    });
  if (!isAskedFor) return askInTurn({ id, isDue, show: open }, app);
  const ground = open();
  let isThere = false;
  try {
    isThere = (await coming) !== undefined;
  } finally {
    if (!isThere) ground.close();
  }
}
