import { createRemoteSettingsByFlagName } from './settingsByFlag';
import type { ShopRequest } from './shopRequest';

/**
 * POST /api/flags: the feature flag service. The app sends the names of flags, and gets the settings of each flag that
 * exists.
 */
export function findFlagSettings({ fields, baseUrl }: ShopRequest): string | undefined {
  if (fields.sdkKey !== import.meta.env.VITE_FLAG_KEY) return undefined;
  const requestedFlags = fields.keys?.split(',') ?? [];
  const sections = Object.entries(createRemoteSettingsByFlagName(new URL(baseUrl).host)).filter(([flag]) =>
    requestedFlags.includes(flag),
  );
  return JSON.stringify(
    Object.fromEntries(sections.map(([flag, section]) => [flag, { variables: { [flag]: section } }])),
  );
}
