import type { StoredTemplate } from '../engine/nodes/templates';
import type { Device } from '../platform/device';
import type { JsonMap } from '../records/codecs';

/** Texts by name, as requests carry them. */
export type Texts = Readonly<Record<string, string>>;

export interface NetworkSettings {
  /** The request for the app's configuration says nothing yet about the shopper. */
  readonly configurationUrl: string;
  readonly authorizationServerUrl: string;
  /** Further hosts of the shop's own backend, besides those of the stored routes. */
  readonly trustedHosts: readonly string[];
  /** In milliseconds. */
  readonly timeoutMs: number;
}

export interface OutgoingRequest {
  readonly method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  readonly url: URL;
  /** The form to send; a GET has none. */
  readonly form?: Texts | undefined;
  /** The route of the page that asks; none for the one on screen. */
  readonly fromPath?: string | undefined;
  /** Goes along with the form. */
  readonly file?: File | undefined;
  /** The fields that hold hidden text. */
  readonly secretKeys?: readonly string[] | undefined;
  /** In milliseconds, for what needs another one than most. */
  readonly timeoutMs?: number | undefined;
}

/** A request with its answer, for those who look at what goes out and comes in. */
export interface Exchange {
  readonly request: OutgoingRequest;
  readonly headers: Headers;
  /** Undefined when none came. */
  readonly response: Response | undefined;
  /** What the answer says, or why there is none. */
  readonly text: string;
  /** In milliseconds since 1970. */
  readonly startedAt: number;
}

/** What the network is put together from when the app starts. */
export interface NetworkDependencies {
  readonly fetch: typeof fetch;
  readonly device: Device;

  /** How the app introduces itself to the backend. */
  readonly app: { readonly packageName: string; readonly version: string; readonly os: string };
  /** The paths of the page that asks and of the one before it, and where the shopper has come from. */
  readonly pageInfo: (
    from?: string,
  ) => Readonly<Partial<Record<'current' | 'previous' | 'mediaSource', string | undefined>>>;
  /** As they hold by now. */
  readonly settings: () => NetworkSettings;
  /** What other services add to the headers of each request. */
  readonly extraHeaders: () => Promise<Texts>;
  /** Makes the session valid again after the backend has refused this token, or none; false when that can't be done. */
  readonly renewSession: (refusedToken: string) => Promise<boolean>;

  /** What answers carry for other rooms. */
  readonly track: (event: string, properties: JsonMap) => void;
  readonly addTemplates: (templates: readonly StoredTemplate[]) => void;
  /** The app's resources have changed since they were loaded. */
  readonly onNewVersion: () => void;

  /** Only developers look at what goes out and comes in. */
  readonly onExchange?: ((exchange: Exchange) => void) | undefined;

  readonly report: (error: unknown) => void;
}
