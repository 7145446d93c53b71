import { appInfo } from '../../platform/appInfo';
import { installationId } from '../../platform/settings';
import type { JsonMap } from '../../records/kinds';
import { isTargeting } from './eventRules';
import type { Rules } from './parts';

/** The app and its phone, as the product analytics describe them. */
async function contextOf({ device }: Rules): Promise<JsonMap> {
  const { name, version, os, packageName } = appInfo;
  return {
    app: { name, version, build: version },
    // Browsers don't tell who made the phone, nor whose network it is in.
    device: { id: installationId(device.store), manufacturer: '', model: '', type: os },
    os: { name: os, version: await device.systemVersion() },
    library: { name: packageName, version },
    network: { carrier: '' },
  };
}

/** For a header of the shop's backend. It is empty for shoppers who haven't allowed it. */
export async function encodedContext(parts: Rules): Promise<string> {
  return encoded((await isTargeting(parts)) ? await contextOf(parts) : {});
}

/** The same for the authorization server's pages, which go on where the app's analytics stop. */
export async function journeyContext(id: string, parts: Rules): Promise<string> {
  return encoded({ ...(await contextOf(parts)), ajsAid: id });
}

function encodedContext(parts: Rules): Promise<string> {
  return encoded((await isTargeting(parts)) ? await contextOf(parts) : {});
}

type JourneyParts = Rules & {
  readonly session: Pick<Session, 'tokens'>;
  readonly navigation: { readonly current: { readonly path: string } | undefined };
};

/** By which the authorization server's pages know the shopper from the app, where they may. */
export async function journeyIdentity(parts: JourneyParts): Promise<Texts> {
  const { device, session, navigation } = parts;
  const id = anonymousId(parts);
  const context = id !== undefined && { context: encoded({ ...(await contextOf(parts)), ajsAid: id }) };
  if (trackingAnswer(device.store) !== 'enabled') return { ...context };
  const referral = navigation.current?.path ?? '/';
  const tokens = await session.tokens();
  if (!tokens) return { referral, ...(id !== undefined && { ajs_iam_aid: id }), ...context };
  const { sub } = claimsOf(tokens.token);
  const account = device.store.read('poc_id');
  return {
    referral,
    ...(id !== undefined && { ajs_aid: id }),
    ajs_trait_unique_user_id: sub,
    ajs_uid: account === undefined ? sub : `${account}_${sub}`,
    ...context,
  };
}

function encoded(context: JsonMap): string {
  return btoa(String.fromCharCode(...new TextEncoder().encode(JSON.stringify(context))));
}
