import { version } from '../../package.json';

/** The name, version and system that the app sends to the backend and other services. */
export const appInfo = {
  name: import.meta.env.VITE_NAME,
  packageName: import.meta.env.VITE_PACKAGE_NAME,
  version,
  os: 'android',
};

/** Returns the version of the phone's operating system, such as "14.0.0", or "" if the browser doesn't reveal it. */
export async function systemVersion(): Promise<string> {
  const { userAgentData, userAgent } = navigator as Navigator & { userAgentData?: UserAgentData };
  const hints = await userAgentData?.getHighEntropyValues(['platformVersion']).catch(() => undefined);
  return hints?.platformVersion || (/Android ([\d.]+)/.exec(userAgent)?.[1] ?? '');
}

interface UserAgentData {
  getHighEntropyValues(hints: readonly string[]): Promise<{ readonly platformVersion?: string }>;
}
