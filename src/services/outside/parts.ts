import type { ActionItem } from '../../engine/actions/response';
import type { Device } from '../../platform/device';
import type { Sections } from '../configuration/sections';
import type { Navigation } from '../navigation/navigation';
import type { Session } from '../session/session';

/** What the outside services need of the app. */
export interface OutsideParts {
  readonly device: Device;
  readonly sections: Pick<Sections, 'read' | 'now'>;
  readonly session: Pick<Session, 'tokens'>;
  readonly navigation: Pick<Navigation, 'mediaSource'>;
  readonly runOnPage: (action: ActionItem) => void;
  readonly openPage: (link: string) => void;
  readonly report: (error: unknown) => void;
}

/** For those who only ask what may be told. */
export type Rules = Pick<OutsideParts, 'device' | 'sections'>;
