import { resolvePictureSource } from '../../components/pictures/pictureUrl';
import { SplashscreenStyle } from '../../design/styles/feedback';
import { BrandStyle } from '../../design/styles/pictures';
import { getBuiltInTheme, getStyleOfBuiltInTheme, type Theme } from '../../design/theme';
import { ThemeDocument } from '../../design/themeDocument';
import { chooseMode } from '../../design/tokenSet';
import { tokenValues } from '../../design/tokenValues';
import { argbToCssColor } from '../../design/values';
import type { Device } from '../../platform/device';
import { splashKey } from '../../platform/settings';
import { copyWith } from '../../records/record';
import type { ThemeReference } from '../navigation/navigation';

/**
 * Stores the splash screen of a theme for the next start. If the theme has no splash screen, the app's default splash
 * screen is used.
 */
export async function storeSplash({ name = '', mode }: ThemeReference, { store, documents }: Device): Promise<void> {
  const document = await documents.themes.get(name);
  const theme = document ? ThemeDocument.read(document) : getBuiltInTheme(name, mode === 'dark' ? 'dark' : 'light');
  const style = findSplashStyle(theme);
  if (!style) return store.remove(splashKey);
  const pictureUrl = findPictureUrl(style);
  store.write(splashKey, JSON.stringify(createSplashProperties(style, pictureUrl, theme)));
  if (pictureUrl) preloadPicture(pictureUrl);
}

/** Returns the theme's style for the splash screen, or undefined if the app's default splash screen is used. */
function findSplashStyle({ styles, tokens, mode }: Theme): SplashscreenStyle | undefined {
  if (styles?.splashscreen) return styles.splashscreen;
  return chooseMode(tokens, mode) === 'dark' ? darkSplash() : undefined;
}

function findPictureUrl({ imagePath, packageName }: SplashscreenStyle): string | undefined {
  // The code that plays animations is loaded too late for the splash screen.
  const isAnimation = imagePath.endsWith('.json');
  return isAnimation ? undefined : resolvePictureSource(imagePath, packageName)?.url;
}

/**
 * Returns the CSS properties of the splash screen in `index.html`. The names lack their prefix: `color` stands for
 * "--splash-color".
 */
function createSplashProperties(style: SplashscreenStyle, pictureUrl: string | undefined, { tokens, mode }: Theme) {
  const { backgroundColor, assetWidth, assetHeight } = style;
  const themeColor = tokens.modes[chooseMode(tokens, mode)]?.[backgroundColor];
  const color = argbToCssColor(themeColor ?? tokenValues.color[backgroundColor]);
  if (!pictureUrl) return { color };
  return {
    color,
    // An opacity of 0 hides the app's own logo, because the picture replaces it.
    logo: '0',
    picture: `url(${JSON.stringify(pictureUrl)})`,
    ...(assetWidth && { width: `${assetWidth}px` }),
    ...(assetHeight && { height: `${assetHeight}px` }),
  };
}

/** Loads a picture, so that it is in the browser's cache at the next start. */
function preloadPicture(url: string): void {
  new Image().src = url;
}

/** The app's own splash screen follows the phone's light or dark mode. This one is always dark, for dark themes. */
function darkSplash(): SplashscreenStyle {
  const { brandOnDark, package: packageName } = getStyleOfBuiltInTheme(BrandStyle);
  return copyWith(SplashscreenStyle.defaults, {
    imagePath: brandOnDark,
    packageName,
    backgroundColor: 'qx-color-neutral-10',
  });
}
