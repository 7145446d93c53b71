import type { BuildSettings } from '../../platform/buildSettings';
import type { Device } from '../../platform/device';
import type { Sections } from '../configuration/sections';

/** What signing in needs of the app. */
export interface SessionDependencies {
  readonly device: Device;
  readonly sections: Pick<Sections, 'readFresh'>;
  readonly settings: Pick<BuildSettings, 'authorizationServerUrl'>;
  readonly report: (error: unknown) => void;
}

/** The authorization server sends people back to this address of the app. */
export const returnPath = '/oauth/redirect';

/** At the end of the address it tells the service worker that new tokens are asked for. No server sees it. */
export const renewalUrlSuffix = '#renewal';
