import { countries, languages } from './languages/markets';
import { findSamplePageNames } from './samplePages';
import { shopPageNames } from './shop';
import type { ShopRequest, ShopResponse } from './shopRequest';
import { findSkeletonName, skeletons } from './skeletons';

/**
 * GET /api/daz-uvuzudiz/config/core: the app's configuration, with its routes and first pages. The app requests
 * this configuration at each start.
 */
export function configuration({ baseUrl, pagesFolder }: ShopRequest): ShopResponse {
  const route = (path: string, address: string) => ({
    url: address,
    path,
    private: false,
    type: 'core',
    // The app replaces "{language}" by the shopper's language.
    processedUrl: `${baseUrl}/{language}${address}`,
    skeleton: findSkeletonName(path),
    introAnimation: null,
  });
  const addresses = new Map([
    ...shopPageNames.map((name) => [`/${name}`, `/api/shop/${name}`] as const),
    ['/address', '/api/address'] as const,
    ['/analytics', '/api/example'] as const,
    ...['/languages', '/welcome'].map((path) => [path, '/api/shop/languages?country={countryCode}'] as const),
    ...findSamplePageNames(pagesFolder).map(
      (name) => [encodeURI(`/${name}`), `/api/sample/${encodeURIComponent(name)}`] as const,
    ),
  ]);
  return {
    action: {
      // The app clears its page cache at each start, unless the phone is offline.
      cleanAllCache: true,
      save: {
        initialPrivate: '/home',
        initialPublic: '/home',
        // The page for language and country has two routes. "/welcome" is for the first start, when there is no page to
        // go back to. The menu opens "/languages".
        initialPublicConfig: '/welcome',
        reauthRoute: '/home',
        offlineData: '/home',
        onboardingRoute: '/home',
        onboardingValidationRoute: '/address',
        analyticsIdentifyRoute: '/analytics',
        skeletons,
        routes: [...addresses].map(([path, address]) => route(path, address)),
        // Tests and benchmarks skip the dialog that asks for permission to track the shopper.
        ...(process.env.SHOP_QUIET && { preferences: { 'persistent:track_permission': 'disabled' } }),
        availableCountries: Object.keys(countries),
        availableLanguages: Object.keys(languages),
      },
    },
  };
}
