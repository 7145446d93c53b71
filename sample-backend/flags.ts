import { createSettingsSections } from './sections';
import type { ShopRequest } from './shopRequest';

/**
 * POST /api/flags: the feature flag service. The app sends the names of flags, and gets the settings of each flag that
 * exists.
 */
export function decideFlags({ fields, origin }: ShopRequest): string | undefined {
  if (fields.sdkKey !== import.meta.env.VITE_FLAG_KEY) return undefined;
  const asked = fields.keys?.split(',') ?? [];
  const known = Object.entries(createSettingsSections(new URL(origin).host)).filter(([flag]) => asked.includes(flag));
  return JSON.stringify(Object.fromEntries(known.map(([flag, section]) => [flag, { variables: { [flag]: section } }])));
}
