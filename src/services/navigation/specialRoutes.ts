import { offlinePath } from '../../network/routes';
import type { KeyValueStore } from '../../platform/keyValueStore';

/** Routes that the app opens by itself, as the stored configuration names them. */
export interface SpecialRoutes {
  /** The home page of people who are signed in. */
  readonly private: string;
  /** The first page of everybody else. */
  readonly public: string;
  /** Where people choose their language and country. */
  readonly config: string;
  readonly offline: string;
  readonly onboarding: string;
  readonly userDeleted: string;
}

export function specialRoutes(store: KeyValueStore): SpecialRoutes {
  const offline = store.read('offline_route') ?? offlinePath;
  return {
    private: store.read('private_route') ?? offline,
    public: store.read('public_route') ?? offline,
    config: store.read('config_route') ?? offline,
    offline,
    onboarding: store.read('onboarding_route') ?? offline,
    userDeleted: store.read('user_deleted_route') ?? '/delete',
  };
}

/** The page for those who have deleted their account ends the session, so only the app itself may open it. */
export function isOpenToLinks(path: string, store: KeyValueStore): boolean {
  return path !== specialRoutes(store).userDeleted;
}
