import { type ActionResult, failedResult, unansweredResult } from '../../engine/actions/response';
import { storedLocale } from '../../platform/settings';
import { type ActionRequest, type AppParts, withoutSecrets } from '../actions/handler';
import { fetchOrReload } from '../actions/loading';
import { launchUrl } from '../actions/phone';
import { askForTokens } from './authorizationServer';
import { endJourney, type Outcome } from './journeyEnd';
import { furtherParameters, Journey, journeyAddress, randomState, returnAddress } from './journeyRequest';

/**
 * Leads to the authorization server's pages, on which people sign in, sign up or change their account. Whoever comes
 * from there with an answer starts the app anew; whoever just comes back finds the page as it was.
 */
export async function openJourney(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { device, navigation } = app;
  const parameters = withoutSecrets(request);
  const { journey: asked = '' } = parameters;
  if (asked === '') return { ...(await fetchOrReload(request, app)), failed: true };
  if (/^[a-z][a-z\d+.-]*:/i.test(asked)) {
    await launchUrl({ parameters: { url: asked } }, app);
    return failedResult;
  }
  if (!device.isOnline()) return unansweredResult;

  const { country = '' } = storedLocale(device.store);
  const name = asked.endsWith('_') ? asked + country : asked;
  const journey = Journey.read({ name, parameters, pages: navigation.pages });
  const state = randomState();
  const address = await journeyAddress(journey, state, app).catch(app.report);
  if (!address) return unansweredResult;
  device.tab.write(keyOf(state), JSON.stringify(Journey.write(journey)));
  app.life.isSigningIn = true;
  await device.leaveFor(address);
  app.life.isSigningIn = false;
  return endJourney({}, journey, app);
}

export interface ReturnedJourney {
  readonly journey: Journey;
  readonly result: Promise<ActionResult>;
}

/**
 * Takes up the journey that has led to this address. Anybody can open such an address, so only one with the state of a
 * journey that began in this tab counts, and only once.
 */
export function takeUpJourney(address: URL, app: AppParts): ReturnedJourney | undefined {
  const { tab } = app.device;
  const state = address.searchParams.get('state');
  const kept = state ? tab.read(keyOf(state)) : undefined;
  if (!state || !kept) {
    app.report(new Error(state ? wrongState : missing('state')));
    return undefined;
  }
  tab.remove(keyOf(state));
  const journey = Journey.read(JSON.parse(kept));
  return { journey, result: resultOf(journey, address.searchParams, app) };
}

const wrongState = '"state" parameter in response doesn\'t correspond to the expected value';
const missing = (parameter: string) => `Expected "${parameter}" parameter not found in response`;

async function resultOf(journey: Journey, answer: URLSearchParams, app: AppParts): Promise<ActionResult> {
  const outcome = await outcomeOf(journey, answer, app).catch((error) => {
    app.report(new Error(`Error on  journey ${journey.name} ${withoutQueries(String(error))}`));
  });
  const result = await endJourney(outcome ?? {}, journey, app);
  return { ...result, unanswered: outcome === undefined };
}

/** An error counts only when it refers to another journey. */
async function outcomeOf(journey: Journey, answer: URLSearchParams, app: AppParts): Promise<Outcome> {
  const error = answer.get('error');
  if (error) return answer.get('error_description')?.startsWith('referral:') ? { error } : {};
  const code = answer.get('code');
  if (!code) throw new Error(missing('code'));
  const tokens = await askForTokens(await app.session.server(journey.name), 'authorization_code', {
    ...(await furtherParameters(journey, app)),
    code,
    redirect_uri: returnAddress(app),
  });
  return { tokens };
}

/** Addresses in errors may hold the code. */
function withoutQueries(message: string): string {
  return message.replace(/\?\S*/g, '');
}

function keyOf(state: string): string {
  return `journey:${state}`;
}
