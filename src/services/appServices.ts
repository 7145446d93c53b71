import type { ActionItem } from '../engine/actions/response';
import type { NodeScope } from '../engine/nodes/nodeScope';
import type { StoredTemplate } from '../engine/nodes/templates';
import type { Listeners } from '../engine/state/listeners';
import type { StateEngine } from '../engine/state/stateEngine';
import type { Network } from '../network/network';
import type { Device } from '../platform/device';
import type { JsonMap } from '../records/codecs';
import type { SettingsSections } from './configuration/sections';
import type { Messages } from './messages/messages';
import type { Navigation } from './navigation/navigation';
import type { TrackOptions } from './outside/analytics';
import type { OutsideServices } from './outside/outsideServices';
import type { Session } from './session/session';
import type { AppLifecycle } from './start/appLifecycle';

/** The services that app actions and other services can use. `createApp` creates them. */
export interface AppServices {
  readonly navigation: Navigation;
  readonly messages: Messages;
  readonly network: Network;
  /** The settings of sign-in, consent and third-party services. */
  readonly sections: Pick<SettingsSections, keyof SettingsSections>;
  readonly lifecycle: AppLifecycle;
  /** The session of the shopper who is signed in, if there is one. */
  readonly session: Session;
  /** Notifies listeners when the shopper's consent may have changed. */
  readonly consentChanges: Listeners;
  /** The phone: its storage and its functions. */
  readonly device: Device;
  readonly engine: StateEngine;
  /** The templates in memory. Open pages use this same array, so they see new templates. */
  readonly templates: StoredTemplate[];
  readonly configurationUrl: () => string;
  /** The origins of URLs that belong to the app and open inside it. */
  readonly ownOrigins: readonly string[];
  /** Runs an action as if the current page had started it. */
  readonly runOnPage: (action: ActionItem) => void;
  /** Returns the scope that all components of the current page share. */
  readonly currentPageScope: () => NodeScope | undefined;
  /** Reports an event to all third-party services that may receive it. */
  readonly track: (event: string, properties: JsonMap, options?: TrackOptions) => void;
  /**
   * Loads the third-party services, such as analytics. Resolves to undefined while none of them may receive any data.
   */
  readonly outsideServices: () => Promise<OutsideServices | undefined>;
  readonly report: (error: unknown) => void;
}
