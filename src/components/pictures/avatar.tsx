/*
 * Draws an avatar as a round or differently shaped face, with its measures and colours taken from
 * the theme. The node's `size` selects a radius and a font size, and the face is twice that radius
 * wide and high. Inside it is either a `Picture` or the initials, and the same initials are handed
 * to `Picture` as its fallback.
 */
import { cssClass } from '../../design/cssClass';
import { size } from '../../design/enumerations';
import { AvatarStyle } from '../../design/styles/badges';
import { useStyle } from '../../design/ThemeScope';
import { color, cssVar } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { real, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import layout from '../layout/layout.module.css';
import { Text } from '../text/Text';
import css from './avatar.module.css';
import { Picture } from './Picture';

const AvatarStyleOverrides = record('AvatarStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
});

const AvatarDefinition = record('AvatarDefinition', {
  ...header,
  /** The URL of the image. */
  image: bound.text(),
  /** The text for screen readers. Default: the initials. */
  semanticLabel: bound.text(),
  /** The letters to show if there is no image, or if it can't be loaded. */
  initials: bound.text('--'),
  size: bound.oneOf(size)('large'),
  styleOverrides: nested(AvatarStyleOverrides)(),
});

/**
 * The older form of the parameters. The rules at the end of `avatar` turn `backgroundImage` into
 * `image`, and convert `backgroundColor` into `styleOverrides.backgroundColor`.
 */
const AvatarLegacyProperties = record('AvatarLegacyProperties', {
  child: node(),
  backgroundImage: text(),
  backgroundColor: text(),
  radius: real(),
  padding: real(),
  semanticLabel: text(),
});

/** The picture of a person in a circle. Their initials replace a picture that is missing or can't be loaded. */
export const avatar = component(
  AvatarDefinition,
  ({ image, semanticLabel, initials, size, styleOverrides }, self) => {
    const style = useStyle(AvatarStyle);
    const { radius, fontSize } = sizes[size];
    const diameter = `calc(2 * ${cssVar(style[radius])})`;
    const faceClass = cssClass({
      width: diameter,
      height: diameter,
      backgroundColor: styleOverrides?.backgroundColor ?? style.containerBackgroundColor,
      borderRadius: style.boxShape === 'circle' ? '50%' : undefined,
    });
    // Built once for two uses: shown directly if `image` is missing or empty, and otherwise as the
    // fallback, which `Picture` returns in place of the theme's placeholder.
    const initialsText = (
      <Text
        align="center"
        fontFamily={style.fontFamily}
        fontSize={style[fontSize]}
        fontWeight={style.fontWeight}
        lineHeight={style.lineHeight}
        color={style.fontColor}
        maxLines={1}
        isHeading={false}
        testId={self.partName('text')}
      >
        {initials}
      </Text>
    );
    // The label sits on the face and not on the `Picture`, so it stays the same whether the
    // picture or the initials are shown. An empty `semanticLabel` is kept, because `??` replaces
    // only null and undefined.
    const label = { role: 'img', 'aria-label': semanticLabel ?? initials };
    return (
      <div {...self.root} className={`${layout.wide} ${layout.tall} ${css.place}`}>
        <div {...label} className={`${css.face} ${faceClass}`}>
          {image ? (
            <Picture
              path={image}
              fill="fill"
              fallback={initialsText}
              className={css.picture}
              testId={self.partName('avatar_image')}
            />
          ) : (
            initialsText
          )}
        </div>
      </div>
    );
  },
  {
    older: {
      record: AvatarLegacyProperties,
      rules: {
        image: { from: 'backgroundImage', wins: true },
        'styleOverrides.backgroundColor': { from: 'backgroundColor', as: convertOlder.color },
      },
    },
  },
);

/**
 * The names of `AvatarStyle` fields for each size, not values. With "medium", the diameter is 2 ×
 * `borderRadiusMedium`. `as const` keeps the names as literal types, so that they can index the
 * style.
 */
const sizes = {
  small: { radius: 'borderRadiusSmall', fontSize: 'fontSizeSmall' },
  medium: { radius: 'borderRadiusMedium', fontSize: 'fontSizeMedium' },
  large: { radius: 'borderRadiusLarge', fontSize: 'fontSizeLarge' },
} as const;
