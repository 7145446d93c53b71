/** How the app signs people in: what the section "auth" tells it, and the authorization server expects. */
export const signInSettings = {
  tenant: 'zuvo',
  client_id: 'zuvo-app',
  journeys: { sign_up: 'sign_up_' },
  ephemeralDenyList: [],
};

/** Who takes the access tokens: the shop's backend. */
export const audience = 'urn:zuvo:shop';
