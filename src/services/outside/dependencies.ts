import type { ActionItem } from '../../engine/actions/response';
import type { Device } from '../../platform/device';
import type { SettingsSections } from '../configuration/sections';
import type { Navigation } from '../navigation/navigation';
import type { Session } from '../session/session';

/** The parts of the app that the connections to third-party services depend on. */
export interface OutsideDependencies {
  readonly device: Device;
  readonly sections: Pick<SettingsSections, 'readAfterDueRefresh' | 'readNowAndRefreshIfOutdated'>;
  readonly session: Pick<Session, 'readStoredTokens'>;
  readonly navigation: Pick<Navigation, 'mediaSource'>;
  readonly runOnPage: (action: ActionItem) => void;
  readonly openPage: (link: string) => void;
  readonly report: (error: unknown) => void;
}

/** The services that are needed to check the shopper's consent. */
export type ConsentDependencies = Pick<OutsideDependencies, 'device' | 'sections'>;
