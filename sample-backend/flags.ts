import type { Call } from './call';
import { sections } from './sections';

/** The flag service: the app names the flags and says who asks, and gets one decision for each flag that there is. */
export function decideFlags({ fields, origin }: Call): string | undefined {
  if (fields.sdkKey !== import.meta.env.VITE_FLAG_KEY) return undefined;
  const asked = fields.keys?.split(',') ?? [];
  const known = Object.entries(sections(new URL(origin).host)).filter(([flag]) => asked.includes(flag));
  return JSON.stringify(Object.fromEntries(known.map(([flag, section]) => [flag, { variables: { [flag]: section } }])));
}
