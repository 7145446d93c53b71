import { listOf, text } from '../../records/kinds';
import { type Of, record } from '../../records/record';
import type { AppParts } from '../actions/handler';

const DeepLinkSettings = record('DeepLinkSettings', {
  /** Origins whose addresses belong to the app, and open inside it. */
  launchUrlDenyList: listOf(text)([]),
  /** Addresses that begin like this lead somewhere else, which stands in their query. */
  deferredDeepLinkList: listOf(text)([]),
});
type DeepLinkSettings = Of<typeof DeepLinkSettings>;

/** As far as they are known by now. */
export function deepLinkSettings({ sections, report }: Pick<AppParts, 'sections' | 'report'>): DeepLinkSettings {
  try {
    return DeepLinkSettings.read(sections.now('deep_link'));
  } catch (error) {
    report(error);
    return DeepLinkSettings.defaults;
  }
}

/** The origins of web addresses that open inside the app. */
export function inAppOrigins(app: Pick<AppParts, 'sections' | 'report' | 'ownOrigins'>): readonly string[] {
  return [...app.ownOrigins, ...deepLinkSettings(app).launchUrlDenyList];
}
