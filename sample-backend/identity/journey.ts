import type { IncomingMessage } from 'node:http';

/**
 * A journey is a flow of the authorization server, such as signing in or signing up. The URLs of a journey contain its
 * name. For example, /api/identity/zuvo/sign_in_CO/oauth2/v2.0/authorize belongs to the journey "sign_in_CO".
 */
export interface Journey {
  /** The part of the path that all URLs of the journey have in common: "/api/identity/zuvo/sign_in_CO". */
  readonly root: string;
  readonly name: string;
  /**
   * The country that the shopper has chosen in the app. It can be the last part of the journey's name, as in
   * "sign_in_CO".
   */
  readonly country: string | undefined;
}

type RequestWithOriginalUrl = IncomingMessage & { originalUrl?: string };

/**
 * Removes the prefix that names the journey, such as "/api/identity/zuvo/sign_in_CO", from a request's URL, and returns
 * the journey. The authorization server expects URLs without this prefix, such as "/oauth2/v2.0/authorize".
 */
export function cutJourneyFromUrl(request: RequestWithOriginalUrl): Journey | undefined {
  const { url = '' } = request;
  const root = /^\/api\/identity\/[^/]+\/[^/]+(?=\/)/.exec(url)?.[0];
  if (!root) return undefined;
  request.originalUrl = url;
  request.url = url.slice(root.length);
  return findJourney(request);
}

export function findJourney({ originalUrl = '' }: RequestWithOriginalUrl): Journey {
  const [root = '', name = ''] = /^\/api\/identity\/[^/]+\/([^/]+)/.exec(originalUrl) ?? [];
  return { root, name, country: /_([A-Z]{2})$/.exec(name)?.[1] };
}
