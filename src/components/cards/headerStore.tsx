/*
 * Draws the top of a store's page from a node's properties: a picture, the name, an optional
 * description and a divider. The definition describes the current properties, and the legacy
 * record with its rule turns an older `background` into a style override. The view combines the
 * theme's style with the overrides, builds CSS classes from the result and hands them to the
 * parts.
 */
import { cssClass } from '../../design/cssClass';
import { HeaderStoreStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { requiredOrNull, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import { Picture } from '../pictures/Picture';
import { Text } from '../text/Text';
import { Divider } from './Divider';
import css from './headerStore.module.css';

/**
 * No field has a default, so an omitted colour stays undefined and the view can fall back to the
 * theme.
 */
const HeaderStoreStyleOverrides = record('HeaderStoreStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
  /** The colour behind the image. */
  imageColor: bound.oneOf(color)(),
  textColor: bound.oneOf(color)(),
});

const HeaderStoreDefinition = record('HeaderStoreDefinition', {
  ...header,
  /** The URL of the store's image. */
  path: requiredOrNull(bound.text()),
  /** The name of the store. */
  title: requiredOrNull(bound.text()),
  /** A text below the name. */
  description: bound.text(),
  /** For an image that is part of the app: the package that contains the image. */
  package: bound.text(),
  styleOverrides: nested(HeaderStoreStyleOverrides)(),
});

/**
 * Lists only `background`, the one property that the conversion rule below reads.
 */
const HeaderStoreLegacyProperties = record('HeaderStoreLegacyProperties', {
  background: text(),
});

/** The top of a store's page: its image, its name and a description. */
export const headerStore = component(
  HeaderStoreDefinition,
  (properties, self) => {
    // `package` isn't destructured here, because it is a reserved word in modules and can't name a
    // variable. The view reads `properties.package` instead.
    const { path, title, description, styleOverrides: overrides } = properties;
    const style = useStyle(HeaderStoreStyle, overrides);
    const pictureClass = cssClass({
      marginInlineEnd: style.imageRightSpacing,
      borderRadius: style.imageBorderRadius,
      boxShadow: style.elevation,
      backgroundColor: style.imageColor,
    });
    // The override is called `backgroundColor` but the theme's value `containerColor`, so the two
    // are combined by hand. `imageColor` needs no such step, as it is read from `style` under its
    // own name.
    const boxClass = cssClass({
      padding: style.containerSpacing,
      backgroundColor: overrides?.backgroundColor ?? style.containerColor,
    });
    // The checks differ on purpose to the reader: only an undefined `path` omits the picture,
    // whereas an empty `description` is omitted too, along with its top margin. Without a
    // `textColor` override, both texts receive an undefined colour rather than one from this
    // style.
    return (
      <div {...self.root} className={`${css.header} ${boxClass}`}>
        {path !== undefined && (
          <Picture
            path={path}
            package={properties.package}
            fill="fill"
            width={style.imageWidth}
            height={style.imageHeight}
            className={pictureClass}
            testId={self.partName('image')}
          />
        )}
        <div className={css.texts}>
          <Text
            fontFamily="qx-font-family-heading"
            fontSize="qx-font-size-6"
            lineHeight="qx-font-line-height-6"
            color={overrides?.textColor}
            wrapWords={false}
            testId={self.partName('title')}
          >
            {title}
          </Text>
          {description && (
            <Text
              className={cssClass({ marginTop: style.descriptionTopSpacing })}
              fontSize="qx-font-size-2"
              lineHeight="qx-font-line-height-3"
              color={overrides?.textColor}
              testId={self.partName('description')}
            >
              {description}
            </Text>
          )}
        </div>
        <Divider
          styleOverrides={{ topMargin: style.dividerTopMargin, bottomMargin: style.dividerBottomMargin }}
          className={css.divider}
        />
      </div>
    );
  },
  {
    older: {
      record: HeaderStoreLegacyProperties,
      rules: { 'styleOverrides.backgroundColor': { from: 'background', as: convertOlder.color } },
    },
  },
);
