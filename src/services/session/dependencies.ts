import type { BuildSettings } from '../../platform/buildSettings';
import type { Device } from '../../platform/device';
import type { SettingsSections } from '../configuration/sections';

/** The services that the session needs from the rest of the app. */
export interface SessionDependencies {
  readonly device: Device;
  readonly sections: Pick<SettingsSections, 'readAfterDueRefresh'>;
  readonly settings: Pick<BuildSettings, 'authorizationServerUrl'>;
  readonly report: (error: unknown) => void;
}

/** The path in the app to which the authorization server sends shoppers back. */
export const returnPath = '/oauth/redirect';

/**
 * Added to the URL of a request for new tokens, so that the service worker recognises the request. Browsers don't send
 * this part of a URL to the server.
 */
export const renewalUrlSuffix = '#renewal';
