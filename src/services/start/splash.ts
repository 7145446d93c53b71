import { resolvePictureSource } from '../../components/pictures/pictureUrl';
import { SplashscreenStyle } from '../../design/styles/feedback';
import { BrandStyle } from '../../design/styles/pictures';
import { findBuiltInThemeOrDefault, getStyleOfBuiltInTheme, type Theme } from '../../design/theme';
import { ThemeDocument } from '../../design/themeDocument';
import { wantedOrFirstMode } from '../../design/tokenSet';
import { tokenValues } from '../../design/tokenValues';
import { argbToCssColor } from '../../design/values';
import type { Device } from '../../platform/device';
import { splashKey } from '../../platform/settings';
import { copyWith } from '../../records/record';
import type { ThemeReference } from '../navigation/navigation';

/** Stores the splash screen of a theme for the next start. If the theme has none, the app's own is used. */
export async function storeSplash({ name = '', mode }: ThemeReference, { store, documents }: Device): Promise<void> {
  const document = await documents.themes.get(name);
  const theme = document
    ? ThemeDocument.read(document)
    : findBuiltInThemeOrDefault(name, mode === 'dark' ? mode : undefined);
  const splash = splashOf(theme);
  store.write(splashKey, splash && JSON.stringify(splash));
}

/** Returns the values of the custom properties for the splash screen in `index.html`: `color` is "--splash-color". */
function splashOf({ styles, tokens, mode }: Theme) {
  const usedMode = wantedOrFirstMode(tokens, mode);
  const style = styles?.splashscreen ?? (usedMode === 'dark' ? darkSplash() : undefined);
  if (!style) return undefined;
  const { imagePath, packageName, backgroundColor, assetWidth, assetHeight } = style;
  const color = argbToCssColor(tokens.modes[usedMode]?.[backgroundColor] ?? tokenValues.color[backgroundColor]);
  // The code that plays animations is loaded too late for the splash screen.
  const isAnimation = imagePath.endsWith('.json');
  const pictureUrl = isAnimation ? undefined : resolvePictureSource(imagePath, packageName)?.url;
  if (!pictureUrl) return { color };
  preloadPicture(pictureUrl);
  return {
    color,
    // The picture replaces the app's own logo, which gets this opacity.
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

/** The app's own splash screen is light or dark like the phone. This one is for a dark theme on a light phone. */
function darkSplash(): SplashscreenStyle {
  const { brandOnDark, package: packageName } = getStyleOfBuiltInTheme(BrandStyle);
  return copyWith(SplashscreenStyle.defaults, {
    imagePath: brandOnDark,
    packageName,
    backgroundColor: 'qx-color-neutral-10',
  });
}
