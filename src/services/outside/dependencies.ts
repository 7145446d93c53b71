import type { ActionItem } from '../../engine/actions/response';
import type { Device } from '../../platform/device';
import type { Sections } from '../configuration/sections';
import type { Navigation } from '../navigation/navigation';
import type { Session } from '../session/session';

/** What the outside services need of the app. */
export interface OutsideDependencies {
  readonly device: Device;
  readonly sections: Pick<Sections, 'readFresh' | 'readNow'>;
  readonly session: Pick<Session, 'readTokens'>;
  readonly navigation: Pick<Navigation, 'mediaSource'>;
  readonly runOnPage: (action: ActionItem) => void;
  readonly openPage: (link: string) => void;
  readonly report: (error: unknown) => void;
}

/** For those who only ask what may be told. */
export type ConsentDependencies = Pick<OutsideDependencies, 'device' | 'sections'>;
