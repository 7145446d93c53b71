/**
 * The address of a picture that comes with the app. Documents and themes name it by a path below "assets/" and
 * the package that holds it; any other kind of address gives nothing.
 */
export function bundledAssetUrl(path: string, packageName?: string): string | undefined {
  const file = `${packageName || appPackage}/${path.replace('|locale|', logoLanguage).replace(/^assets\//, '')}`;
  const bundled = path.startsWith('assets/') && /^\w+(\/\w[\w.-]*)+$/.test(file);
  return bundled ? import.meta.env.BASE_URL + file : undefined;
}

const appPackage = 'trelliq_zuvo';

/** Logos may differ by language. Ours is the same in all, so only the folder of this one exists. */
const logoLanguage = 'es';
