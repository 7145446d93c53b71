import { createElement, type ReactNode } from 'react';
import type { Ground } from '../../engine/nodes/scope';
import { storedLocale } from '../../platform/settings';
import type { JsonMap } from '../../records/kinds';
import type { AppParts } from '../actions/handler';
import { claimsOf } from '../session/claims';
import { Banner, bannerData, type CategoryAnswers } from './Banner';
import { type Choice, decided, withChanges } from './choices';
import { applicationData, consentConfig } from './consentService';
import { categoryAnswers, isManaged, keepCategoryAnswers, trackingAnswer } from './gate';
import { Preferences } from './Preferences';
import { allChoices, preferenceTexts, purposesOf } from './purposes';
import { quietMoment } from './quietMoment';
import { choose, ownChoices, sendWaiting, synchronise } from './sending';

/** What the consent service knows of the app, by language and country. However many ask, it is asked once; a failure is not kept. */
const known = new Map<string, Promise<JsonMap>>();

function cultureOf({ sections, device }: AppParts): Promise<JsonMap> {
  const { language: tag = '', country } = storedLocale(device.store);
  const language = tag.slice(0, 2);
  const key = `${language} ${country}`;
  const asking =
    known.get(key) ??
    sections.read('privacy_config').then((section) => applicationData(language, consentConfig(section, device.store)));
  known.set(key, asking);
  asking.catch(() => known.delete(key));
  return asking;
}

/** Whether consent is asked for where the shopper is. */
export async function isConsentManaged({ sections, device }: AppParts): Promise<boolean> {
  return isManaged(await sections.read('privacy_config'), device.store);
}

/** Shows the banner once, to those who let themselves be asked. */
export async function showBannerIfNeeded(app: AppParts, isAskedFor = false): Promise<void> {
  const { store } = app.device;
  if (store.read('showedBanner') === 'true' || trackingAnswer(store) !== 'enabled') return;
  await showBanner(app, isAskedFor);
}

/** Whoever has not asked for the banner gets it at a quiet moment. */
export async function showBanner(app: AppParts, isAskedFor = true): Promise<void> {
  if (!(await isConsentManaged(app))) return;
  const data = bannerData(await cultureOf(app));
  if (!data) return;
  const { store } = app.device;
  await show(app, 'consent', isAskedFor, (ground) => {
    const answer = (answers: CategoryAnswers) => {
      keepCategoryAnswers(store, answers);
      store.write('showedBanner', 'true');
      ground.close();
      app.consentChanges.tell();
    };
    return createElement(Banner, { data, chosen: categoryAnswers(store), onAnswer: answer });
  });
}

/** Lets people who are signed in choose how they want to hear of the shop. False when there is nothing to choose. */
export async function showPreferences(app: AppParts, isAskedFor = true): Promise<boolean> {
  const identifier = await identifierOf(app);
  if (identifier === undefined || !(await isConsentManaged(app))) return false;
  const culture = await cultureOf(app);
  const texts = preferenceTexts(culture);
  const choices = await choicesOf(identifier, culture, app);
  const purposes = purposesOf(culture, choices);
  if (texts.title === '' || purposes.length === 0) return false;
  await show(app, 'preferences', isAskedFor, (ground) => {
    const save = async (changes: readonly Choice[]) => {
      // First it is safe, then the sheet goes. Of each purpose the service keeps only what it has heard last.
      await choose(app.device, identifier, decided(withChanges(choices, changes)));
      ground.close();
      await sendChoices(app);
    };
    const onSave = (changes: readonly Choice[]) => void save(changes).catch(app.report);
    return createElement(Preferences, { texts, purposes, onSave, onDismiss: ground.close });
  });
  return true;
}

/** Consents to everything, or to nothing. */
export async function chooseAll(enabled: boolean, app: AppParts): Promise<void> {
  const identifier = await identifierOf(app);
  if (identifier === undefined) return;
  const choices = allChoices(await cultureOf(app)).map((choice) => ({ ...choice, enabled: enabled ? 1 : 0 }));
  await choose(app.device, identifier, choices);
  await sendChoices(app);
}

/** Sends what waits, also from earlier days. What can't be sent now goes out with the next start or network. */
export async function sendChoices(app: AppParts): Promise<void> {
  const { device, sections, report } = app;
  if (!device.isOnline()) return;
  const config = consentConfig(await sections.read('privacy_config'), device.store);
  const rest = await sendWaiting(device, () => identifierOf(app), config);
  if (rest > 0) setTimeout(() => sendChoices(app).catch(report), rest);
}

async function choicesOf(identifier: string, culture: JsonMap, app: AppParts): Promise<readonly Choice[]> {
  const { device, sections, report } = app;
  const all = allChoices(culture);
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

async function show(
  app: AppParts,
  id: string,
  isAskedFor: boolean,
  view: (ground: Ground) => ReactNode,
): Promise<void> {
  if (isAskedFor || (await quietMoment(app, id))) app.navigation.cover({ id, modal: true, view });
}
