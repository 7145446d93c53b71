import { listOf, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import type { SettingsSections } from '../configuration/sections';

const DeepLinkSettings = record('DeepLinkSettings', {
  /** Origins whose URLs must not be launched in the browser, because they belong to the app and open inside it. */
  launchUrlDenyList: listOf(text)([]),
  /** URL prefixes that identify campaign links. The query of such a link names the page that it really leads to. */
  deferredDeepLinkList: listOf(text)([]),
});
type DeepLinkSettings = RecordOf<typeof DeepLinkSettings>;

interface Dependencies {
  readonly sections: Pick<SettingsSections, 'readNowAndRefreshIfOutdated'>;
  readonly report: (error: unknown) => void;
}

/** Returns the link settings that are already loaded, without waiting for newer ones. */
function readDeepLinkSettings({ sections, report }: Dependencies): DeepLinkSettings {
  return DeepLinkSettings.read(sections.readNowAndRefreshIfOutdated('deep_link'), report);
}

/** Returns the origins whose URLs open inside the app. */
export function listAppOrigins(app: Dependencies & { readonly ownOrigins: readonly string[] }): readonly string[] {
  return [...app.ownOrigins, ...readDeepLinkSettings(app).launchUrlDenyList];
}

export function startsWithListedCampaignLink(link: string, dependencies: Dependencies): boolean {
  return readDeepLinkSettings(dependencies).deferredDeepLinkList.some(
    (start) => start !== '' && link.startsWith(start),
  );
}
