import { pictureSource } from '../../components/pictures/pictureAddress';
import { ThemeDocument } from '../../design/themeDocument';
import { shownMode } from '../../design/tokenSet';
import { tokenValues } from '../../design/tokenValues';
import { cssColor } from '../../design/values';
import type { Device } from '../../platform/device';
import { splashSetting } from '../../platform/settings';
import type { JsonMap } from '../../records/kinds';

/** From now on the app starts as this theme wants it, or in its own way when the theme says nothing of that. */
export async function keepSplash(theme: string, { store, documents }: Device): Promise<void> {
  const document = await documents.themes.get(theme);
  const look = document && lookOf(document);
  store.write(splashSetting, look && JSON.stringify(look));
}

function lookOf(document: JsonMap) {
  const { styles, tokens, mode } = ThemeDocument.read(document);
  if (!styles.splashscreen) return undefined;
  const { imagePath, packageName, backgroundColor, assetWidth, assetHeight } = styles.splashscreen;
  const palette = tokens.modes[shownMode(tokens, mode)];
  const color = cssColor(palette?.[backgroundColor] ?? tokenValues.color[backgroundColor]);
  // What moves an animation comes too late for it.
  const picture = imagePath.endsWith('.json') ? undefined : pictureSource(imagePath, packageName);
  if (!picture) return { color };
  // The next start finds it on the phone.
  new Image().src = picture.url;
  return {
    color,
    logo: '0',
    picture: `url(${JSON.stringify(picture.url)})`,
    ...(assetWidth && { width: `${assetWidth}px` }),
    ...(assetHeight && { height: `${assetHeight}px` }),
  };
}
