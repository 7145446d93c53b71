import type { StoredTemplate } from '../engine/nodes/templates';
import type { Device } from '../platform/device';
import type { JsonMap } from '../records/kinds';

/** Texts by name, as requests carry them. */
export type Texts = Readonly<Record<string, string>>;

export interface Position {
  readonly latitude: number;
  readonly longitude: number;
  readonly altitude?: number;
}

/** What the network is put together from when the app starts. */
export interface NetworkParts {
  readonly fetch: typeof fetch;
  readonly device: Device;

  /** How the app introduces itself to the backend. */
  readonly app: { readonly packageName: string; readonly version: string; readonly os: string };
  /** The paths of the page on screen and of the one before it. */
  readonly pages: () => { readonly current?: string | undefined; readonly previous?: string | undefined };
  /** The request for the app's configuration says nothing yet about the shopper. */
  readonly configurationAddress: string;
  /** Hosts of the shop's own backend, besides those of the configuration and of the stored routes. */
  readonly trustedHosts: readonly string[];
  /** What other services add to the headers of each request. */
  readonly headers: () => Promise<Texts>;
  /** Makes the session valid again after the backend has refused this token; false when that can't be done. */
  readonly renewSession: (refused: string | undefined) => Promise<boolean>;
  /** Where the phone is. A silent search never asks for permission. */
  readonly findPosition: (silent: boolean) => Promise<Position | undefined>;

  /** What answers carry for other rooms. */
  readonly track: (event: string, properties: JsonMap) => void;
  readonly addTemplates: (templates: readonly StoredTemplate[]) => void;

  readonly report: (error: unknown) => void;
}
