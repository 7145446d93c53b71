import { createSettingsSections } from './sections';
import type { ShopRequest } from './shopRequest';

/** The flag service: the app names the flags and says who asks, and gets one decision for each flag that there is. */
export function decideFlags({ fields, origin }: ShopRequest): string | undefined {
  if (fields.sdkKey !== import.meta.env.VITE_FLAG_KEY) return undefined;
  const asked = fields.keys?.split(',') ?? [];
  const known = Object.entries(createSettingsSections(new URL(origin).host)).filter(([flag]) => asked.includes(flag));
  return JSON.stringify(Object.fromEntries(known.map(([flag, section]) => [flag, { variables: { [flag]: section } }])));
}
