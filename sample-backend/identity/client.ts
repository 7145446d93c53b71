/** The settings for signing in. The app gets them as the section "auth", and the authorization server uses the same. */
export const signInSettings = {
  tenant: 'zuvo',
  client_id: 'zuvo-app',
  journeys: { sign_up: 'sign_up_' },
  ephemeralDenyList: [],
};

/** The audience of the access tokens: the shop's backend. */
export const audience = 'urn:zuvo:shop';
