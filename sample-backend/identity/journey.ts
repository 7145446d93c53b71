import type { IncomingMessage } from 'node:http';

/** A journey has addresses of its own: /api/identity/zuvo/sign_in_CO/oauth2/v2.0/authorize. */
export interface Journey {
  /** What all its addresses begin with. */
  readonly root: string;
  readonly name: string;
  /** The country that the shopper has chosen in the app, which may stand at the end of the name. */
  readonly country: string | undefined;
}

type RequestWithOriginalUrl = IncomingMessage & { originalUrl?: string };

/** The authorization server knows nothing of journeys: it gets the request without the beginning of its address. */
export function readJourneyAndShortenUrl(request: RequestWithOriginalUrl): Journey | undefined {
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
