/**
 * The settings for signing in. The authorization server uses them, and the feature flag service sends them to the app
 * as the flag "auth".
 */
export const signInSettings = {
  tenant: 'zuvo',
  client_id: 'zuvo-app',
  journeys: { sign_up: 'sign_up_' },
  ephemeralDenyList: [],
};

/** The audience of the access tokens: the shop's backend. */
export const audience = 'urn:zuvo:shop';
