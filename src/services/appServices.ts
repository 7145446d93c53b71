import type { ActionItem } from '../engine/actions/response';
import type { NodeScope } from '../engine/nodes/nodeScope';
import type { StoredTemplate } from '../engine/nodes/templates';
import type { Listeners } from '../engine/state/listeners';
import type { StateEngine } from '../engine/state/stateEngine';
import type { Network } from '../network/network';
import type { Device } from '../platform/device';
import type { JsonMap } from '../records/codecs';
import type { Sections } from './configuration/sections';
import type { Messages } from './messages/messages';
import type { Navigation } from './navigation/navigation';
import type { OutsideServices } from './outside/outsideServices';
import type { Session } from './session/session';
import type { AppLifecycle } from './start/appLifecycle';

/** The app, as its services and actions know it. `createApp` puts it together. */
export interface AppServices {
  readonly navigation: Navigation;
  readonly messages: Messages;
  readonly network: Network;
  /** Settings of sign-in, consent and outside services. */
  readonly sections: Pick<Sections, 'readFresh' | 'readNow' | 'waitForStored' | 'waitForAny' | 'startStoring'>;
  readonly lifecycle: AppLifecycle;
  /** Who is signed in. */
  readonly session: Session;
  /** Tells those who use the shopper's data that the permission to do so may have changed. */
  readonly consentChanges: Listeners;
  /** The phone: what it keeps, and what it can do. */
  readonly device: Device;
  readonly engine: StateEngine;
  /** The templates in memory. Open pages read the same list. */
  readonly templates: StoredTemplate[];
  readonly configurationUrl: () => string;
  /** Web addresses of these origins belong to the app and open inside it. */
  readonly ownOrigins: readonly string[];
  /** Runs an action as if the page on top had started it. */
  readonly runOnPage: (action: ActionItem) => void;
  /** The page on top, as its components see it. */
  readonly currentPageScope: () => NodeScope | undefined;
  /** Tells the outside services what has happened, as far as they may know. */
  readonly track: (event: string, properties: JsonMap, isForced?: boolean) => void;
  /** Undefined while they may hear nothing at all. */
  readonly outsideServices: () => Promise<OutsideServices | undefined>;
  readonly report: (error: unknown) => void;
}
