/** What the flag service decides for the sample shop: one section of settings for each flag. */
export const sections: Readonly<Record<string, object>> = {
  auth: { tenant: 'zuvo', client_id: 'zuvo-app', journeys: {}, ephemeralDenyList: [] },
  deep_link: { launchUrlDenyList: [], deferredDeepLinkList: ['/product'] },
  analytics_account_identifier: { shouldUseUuid: true },
  monitoring: { requestTimeout: 20 },
};
