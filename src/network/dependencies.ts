import type { StoredTemplate } from '../engine/nodes/templates';
import type { Device } from '../platform/device';
import type { JsonMap } from '../records/codecs';

/** String values by name, such as the parameters of a request. */
export type Texts = Readonly<Record<string, string>>;

export interface NetworkSettings {
  readonly configurationUrl: string;
  readonly authorizationServerUrl: string;
  /** Hosts that belong to the shop's backend, in addition to the hosts of the stored routes. */
  readonly trustedHosts: readonly string[];
  /** The default timeout of a request, including its retries. */
  readonly timeoutMs: number;
}

export interface OutgoingRequest {
  readonly method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  readonly url: URL;
  /** The fields of the request body. A GET request has none. */
  readonly form?: Texts | undefined;
  /** The path of the page that sends the request. Default: the current page. */
  readonly fromPath?: string | undefined;
  /** A file to upload together with the form. */
  readonly file?: File | undefined;
  /** The names of the form fields that contain secrets. */
  readonly secretKeys?: readonly string[] | undefined;
  /** Replaces the default timeout. */
  readonly timeoutMs?: number | undefined;
}

/** A request and its response, for monitoring and developer tools. */
export interface Exchange {
  readonly request: OutgoingRequest;
  readonly headers: Headers;
  /** Undefined if the request failed. */
  readonly response: Response | undefined;
  /** The body of the response, or the error message if the request failed. */
  readonly text: string;
  /** When the request was sent, in milliseconds since 1970. */
  readonly startedAt: number;
}

/** The functions and services that the network needs from the rest of the app. */
export interface NetworkDependencies {
  readonly fetch: typeof fetch;
  readonly device: Device;

  /** Identifies the app in the headers of each request. */
  readonly app: { readonly packageName: string; readonly version: string; readonly os: string };
  /**
   * Returns the path of a page, the path of the page before it, and the campaign that brought the shopper to the app.
   * `from` is the path of the page; the default is the current page.
   */
  readonly pageInfo: (
    from?: string,
  ) => Readonly<Partial<Record<'current' | 'previous' | 'mediaSource', string | undefined>>>;
  /** Returns the current settings. They can change while the app runs. */
  readonly settings: () => NetworkSettings;
  /** Returns the headers that other services add to each request. */
  readonly extraHeaders: () => Promise<Texts>;
  /**
   * Renews the session after the backend has refused a token. `refusedToken` is empty if the request had no token.
   * Resolves to false if the session can't be renewed.
   */
  readonly renewSession: (refusedToken: string) => Promise<boolean>;

  /** Reports an analytics event that a response contains. */
  readonly track: (event: string, properties: JsonMap) => void;
  readonly addTemplates: (templates: readonly StoredTemplate[]) => void;
  /** Called when a response contains a new version of the app's resources, such as its routes. */
  readonly onNewVersion: () => void;

  /** Called after each request, whether it succeeded or failed. */
  readonly onExchange?: ((exchange: Exchange) => void) | undefined;

  readonly report: (error: unknown) => void;
}
