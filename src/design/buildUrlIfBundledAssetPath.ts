/**
 * Returns the URL of a picture that is part of the app. Documents and themes give a `path` that begins with "assets/",
 * and the name of the package that contains the picture. Returns undefined for any other path.
 */
export function buildUrlIfBundledAssetPath(path: string, packageName?: string): string | undefined {
  const file = `${packageName || appPackage}/${path.replace('|locale|', logoLanguage).replace(/^assets\//, '')}`;
  const bundled = path.startsWith('assets/') && /^\w+(\/\w[\w.-]*)+$/.test(file);
  return bundled ? import.meta.env.BASE_URL + file : undefined;
}

const appPackage = 'trelliq_zuvo';

/**
 * The folder that replaces the placeholder "|locale|" in the path of a logo. The logo is the same in all languages, so
 * there is only this folder.
 */
const logoLanguage = 'es';
