import { countries, languages } from './languages/markets';
import { samplePageNames } from './samplePages';
import { shopPages } from './shop';
import type { ShopRequest, ShopResponse } from './shopRequest';
import { findSkeletonName, skeletons } from './skeletons';

/** The first thing that the app asks for: which pages there are, and which it begins with. */
export function configuration({ origin, pages }: ShopRequest): ShopResponse {
  const route = (path: string, address: string) => ({
    url: address,
    path,
    private: false,
    type: 'core',
    // The app puts the shopper's language there.
    processedUrl: `${origin}/{language}${address}`,
    skeleton: findSkeletonName(path),
    introAnimation: null,
  });
  const addresses = new Map([
    ...shopPages.map((name) => [`/${name}`, `/api/shop/${name}`] as const),
    ['/address', '/api/address'] as const,
    ['/analytics', '/api/example'] as const,
    ...['/languages', '/welcome'].map((path) => [path, '/api/shop/languages?country={countryCode}'] as const),
    ...samplePageNames(pages).map(
      (name) => [encodeURI(`/${name}`), `/api/sample/${encodeURIComponent(name)}`] as const,
    ),
  ]);
  return {
    action: {
      // Each start with a network begins with fresh pages.
      cleanAllCache: true,
      save: {
        initialPrivate: '/home',
        initialPublic: '/home',
        // Nothing lies below the page that the app begins with: the menu leads to the same page by another route.
        initialPublicConfig: '/welcome',
        reauthRoute: '/home',
        offlineData: '/home',
        onboardingRoute: '/home',
        onboardingValidationRoute: '/address',
        analyticsIdentifyRoute: '/analytics',
        skeletons,
        routes: [...addresses].map(([path, address]) => route(path, address)),
        // Tests and benches would stumble over the question.
        ...(process.env.SHOP_QUIET && { preferences: { 'persistent:track_permission': 'disabled' } }),
        availableCountries: Object.keys(countries),
        availableLanguages: Object.keys(languages),
      },
    },
  };
}
