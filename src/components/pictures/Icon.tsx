import { type HTMLAttributes, useEffect, useState } from 'react';
import { findColorTokenByAnyName } from '../../design/colors';
import { cssClass } from '../../design/cssClass';
import { iconFontFamily, iconSize, textDirection } from '../../design/enumerations';
import {
  createIconIfNameIsValid,
  detectMissingIcon,
  findSvgIconByCodePoint,
  type IconFontFamily,
} from '../../design/icons';
import { IconStyle } from '../../design/styles/pictures';
import { useStyle } from '../../design/ThemeScope';
import { type ColorToken, color, type FontSizeToken } from '../../design/tokens';
import type { Glyph } from '../../design/values';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { Props } from '../../engine/nodes/resolveProperties';
import { isMap } from '../../records/codecs';
import { wrongTypeError } from '../../records/errors';
import { nested, prepared, record } from '../../records/record';
import { ariaImageAttributes } from '../ariaRole';
import layout from '../layout/layout.module.css';
import css from './Icon.module.css';

const IconStyleOverrides = record('IconStyleOverrides', {
  color: bound.oneOf(color)(),
  /** In pixels. Overrides `iconSize`. */
  size: bound.real(),
});

const IconProperties = record('IconDefinition', {
  ...header,
  /** The code point of the icon in its font. Overrides `iconName`. */
  iconCode: bound.integer(),
  /** The icon font that contains the icon. */
  iconFontFamily: bound.oneOf(iconFontFamily)('PavoIcons'),
  /** Has no effect. */
  iconFontPackage: bound.text(),
  /**
   * The name of the icon, such as "heart". The manual lists all names of the font "PavoIcons" at the end of the page
   * "tokens". If the name is unknown, no icon is shown.
   */
  iconName: bound.text(),
  iconSize: bound.oneOf(iconSize)('large'),
  /** The text for screen readers. Without this text, screen readers skip the icon. */
  semanticLabel: bound.text(),
  /** Has no effect. */
  textDirection: bound.oneOf(textDirection)(),
  styleOverrides: nested(IconStyleOverrides)(),
});

/** Older documents have the icon's properties in `icon`, with `color` and `size` next to it. */
export const IconDefinition = prepared(IconProperties, (document) => {
  const icon = Object.hasOwn(document, 'icon') ? document.icon : document;
  const { color, size } = document;
  if (!isMap(icon)) throw wrongTypeError('an object', icon).withParentKey('icon');
  if (icon.styleOverrides || (color === undefined && size === undefined)) return icon;
  return { ...icon, styleOverrides: { color: findColorTokenByAnyName(color) ?? color, size } };
});

export interface IconProps {
  readonly name?: string | undefined;
  /** The code point of the icon in its icon font. Overrides the `name`. */
  readonly code?: number | undefined;
  /** The icon font. Default: "PavoIcons". */
  readonly family?: IconFontFamily | undefined;
  /**
   * A size from the theme such as "large", a number of pixels, or a font size token. With a font size token, the icon
   * is as high as a text in that size. Default: "large".
   */
  readonly size?: IconSize | FontSizeToken | number | undefined;
  /** Default: the colour of the surrounding text. */
  readonly color?: ColorToken | undefined;
  /** The text for screen readers. Without a label, screen readers skip the icon. */
  readonly label?: string | undefined;
  readonly testId?: string | undefined;
}

type IconSize = (typeof iconSize.names)[number];

/** Draws an icon, or nothing if the icon font has no icon with this name. */
export function Icon({ name, code, family = 'PavoIcons', size = 'large', color, label, testId }: IconProps) {
  const style = useStyle(IconStyle);
  const icon = code === undefined ? createIconIfNameIsValid(name ?? '', family) : findSvgIconByCodePoint(code, family);
  const side = isThemeSize(size) ? style[sizes[size]] : size;
  const sharedProps = {
    className: `${layout.solid} ${css.icon} ${cssClass({ width: side, height: side, color })}`,
    'data-testid': testId,
    ...ariaImageAttributes(label),
  };
  if (icon?.url) return <FileIcon {...sharedProps} url={icon.url} />;
  if (!icon?.lines) return null;
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: a title would show as a tooltip
    <svg {...sharedProps} viewBox="0 0 24 24">
      <path d={icon.lines} />
    </svg>
  );
}

interface FileIconProps extends HTMLAttributes<HTMLElement> {
  readonly url: string;
}

/** Draws an icon from an SVG file, or nothing if the file is missing. */
function FileIcon({ url, className, ...attributes }: FileIconProps) {
  const [missingUrl, setMissingUrl] = useState<string>();
  useEffect(() => detectMissingIcon(url, () => setMissingUrl(url)), [url]);
  if (url === missingUrl) return null;
  // Chrome 119 only knows the prefixed property. Newer browsers know both.
  const maskClass = cssClass({ WebkitMaskImage: `url("${url}")` });
  return <span {...attributes} className={`${className} ${css.file} ${maskClass}`} />;
}

/** Turns an icon in a document into properties of `Icon`: `<Icon {...iconPropsFromDocument(leftIcon)} />`. */
export function iconPropsFromDocument(icon: Props<typeof IconDefinition>): IconProps {
  return {
    name: icon.iconName,
    code: icon.iconCode,
    family: icon.iconFontFamily,
    size: icon.styleOverrides?.size ?? icon.iconSize,
    color: icon.styleOverrides?.color,
    label: icon.semanticLabel,
  };
}

/** Converts an icon in a theme to properties of `Icon`. Themes describe an icon by its code point in an icon font. */
export function iconPropsFromTheme({ iconCode: code, iconFontFamily: family }: Glyph): IconProps {
  return { code, family: iconFontFamily.has(family) ? family : undefined };
}

export const icon = component(IconDefinition, (properties, self) => {
  const style = useStyle(IconStyle);
  const iconProps = iconPropsFromDocument(properties);
  return <Icon {...iconProps} color={iconProps.color ?? style.color} testId={self.root['data-testid']} />;
});

const sizes = { tiny: 'tinySize', medium: 'mediumSize', large: 'largeSize', xlarge: 'xLargeSize' } as const;

function isThemeSize(size: NonNullable<IconProps['size']>): size is IconSize {
  return Object.hasOwn(sizes, size);
}
