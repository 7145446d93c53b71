import { version } from '../../package.json';

/** How the app introduces itself to the shop's services. */
export const appInfo = {
  name: import.meta.env.VITE_NAME,
  packageName: import.meta.env.VITE_PACKAGE_NAME,
  version,
  os: 'android',
};

/** The version of the phone's system, such as "14.0.0"; "" where the browser keeps it to itself. */
export async function systemVersion(): Promise<string> {
  const { userAgentData, userAgent } = navigator as Navigator & { userAgentData?: UserAgentData };
  const told = await userAgentData?.getHighEntropyValues(['platformVersion']).catch(() => undefined);
  return told?.platformVersion || (/Android ([\d.]+)/.exec(userAgent)?.[1] ?? '');
}

interface UserAgentData {
  getHighEntropyValues(hints: readonly string[]): Promise<{ readonly platformVersion?: string }>;
}
