import type { NetworkSettings } from '../../network/dependencies';
import { fillUrlTemplate } from '../../network/urlTemplates';
import type { BuildSettings } from '../../platform/buildSettings';
import { timeLimits } from '../../platform/timeLimits';
import { maxTimerMs } from '../../records/codecs';
import type { SectionName, SettingsSections } from './sections';

/** Settings that a developer has changed while the app runs. */
export interface DeveloperChoice {
  configurationUrl?: string;
  serviceId?: string;
}

/**
 * Creates the network settings from the settings of the build and the sections from the backend. Invalid values in a
 * section are ignored, because they would make every request fail.
 */
export function createNetworkSettings(
  build: BuildSettings,
  sections: Pick<SettingsSections, 'readNowAndRefreshIfOutdated'>,
  developerChoice: DeveloperChoice = {},
): NetworkSettings {
  const textIn = (section: SectionName, key: string) => {
    const value = sections.readNowAndRefreshIfOutdated(section)[key];
    return typeof value === 'string' ? value : '';
  };
  const newerUrl = textIn('config_url', 'config_url');
  const configurationUrl = newerUrl.startsWith('https:') ? newerUrl : build.configurationUrl;
  const timeoutSeconds = Number(sections.readNowAndRefreshIfOutdated('monitoring').requestTimeout);
  return {
    configurationUrl: developerChoice.configurationUrl ?? configurationUrl,
    authorizationServerUrl: fillUrlTemplate(build.authorizationServerUrl, { tenant: textIn('auth', 'tenant') }).url,
    // The host of the build's configuration URL is always trusted, because the app loads its first configuration from
    // there.
    trustedHosts: [...build.trustedHosts, new URL(build.configurationUrl).host],
    timeoutMs: Math.min(timeoutSeconds > 0 ? timeoutSeconds * 1000 : timeLimits.request, maxTimerMs),
  };
}
