import type { NetworkSettings } from '../../network/dependencies';
import { fillUrlTemplate } from '../../network/urlTemplates';
import type { BuildSettings } from '../../platform/buildSettings';
import { timeLimits } from '../../platform/timeLimits';
import { maxTimerMs } from '../../records/codecs';
import type { SectionName, Sections } from './sections';

/** What a developer has chosen while the app runs. */
export interface DeveloperChoice {
  configurationUrl?: string;
  serviceId?: string;
}

/** What the build and the sections tell the network. A section of the wrong kind must not stop every request. */
export function networkSettings(
  build: BuildSettings,
  sections: Pick<Sections, 'readNow'>,
  chosen: DeveloperChoice = {},
): NetworkSettings {
  const textIn = (section: SectionName, key: string) => {
    const value = sections.readNow(section)[key];
    return typeof value === 'string' ? value : '';
  };
  const newerAddress = textIn('config_url', 'config_url');
  const address = newerAddress.startsWith('https:') ? newerAddress : build.configurationUrl;
  const seconds = Number(sections.readNow('monitoring').requestTimeout);
  return {
    configurationUrl: chosen.configurationUrl ?? address,
    authorizationServerUrl: fillUrlTemplate(build.authorizationServerUrl, { tenant: textIn('auth', 'tenant') }).url,
    // A phone that knows no sections yet asks there, even where they name another address.
    trustedHosts: [...build.trustedHosts, new URL(build.configurationUrl).host],
    timeoutMs: Math.min(seconds > 0 ? seconds * 1000 : timeLimits.request, maxTimerMs),
  };
}
