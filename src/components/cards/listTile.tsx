/*
 * Draws a pressable card with a picture or icon at its start and a title and description beside
 * it. Properties arrive as described by the definition; those of older documents pass through the
 * legacy record and the rules at the end first. The view merges theme and overrides into one
 * style, derives one class for the whole tile and one for the picture's box, and passes them to
 * `PressArea` and `TilePictureOrIcon`.
 */
import { cssClass } from '../../design/cssClass';
import { ListTileStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { color, fontSize, fontWeight } from '../../design/tokens';
import { shadowToCss } from '../../design/values';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, textOrNode } from '../../engine/nodes/node';
import { required, requiredOrNull, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { convertOlder, LegacyIconProperties } from '../convertOlder';
import { IconDefinition } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './listTile.module.css';
import { TilePictureOrIcon } from './TilePictureOrIcon';

/**
 * There are no overrides for the icon's colour or the box's background: the first comes from the
 * style, the second is the property `boxBackground`.
 */
const ListTileStyleOverrides = record('ListTileStyleOverrides', {
  /** Has no effect. */
  titleColor: bound.oneOf(color)(),
  titleFontSize: bound.oneOf(fontSize)(),
  descriptionFontSize: bound.oneOf(fontSize)(),
  descriptionColor: bound.oneOf(color)(),
  titleFontWeight: bound.oneOf(fontWeight)(),
});

const ListTileDefinition = record('ListTileDefinition', {
  ...header,
  title: requiredOrNull(bound.text()),
  /** The description below the title, as a string or a node. */
  text: textOrNode(),
  /** The URL of the image. */
  path: bound.text(),
  /** An icon to show if there is no image. */
  icon: nested(IconDefinition)(),
  /** The colour behind the image or icon. */
  boxBackground: bound.oneOf(color)('qx-custom-white'),
  /** The action that runs on a tap. */
  onPressed: action(),
  /** The text for screen readers. Default: the content of the tile. */
  semanticLabel: bound.text(),
  styleOverrides: nested(ListTileStyleOverrides)(),
});

/**
 * Differs from the definition in `action`, which becomes `onPressed`, and in `boxBackground`,
 * whose older colour name is converted. Both need a rule at the end of the component; adding a
 * renamed property here without one would leave it unused.
 */
const ListTileLegacyProperties = record('ListTileLegacyProperties', {
  title: required(text()),
  text: textOrNode(),
  path: text(),
  icon: nested(LegacyIconProperties)(),
  boxBackground: text('light'),
  action: action(),
  semanticLabel: text(),
});

/** A list entry that looks like a card: a picture or an icon, with a title and a description next to it. */
export const listTile = component(
  ListTileDefinition,
  (properties, self) => {
    const { title, text, path, icon, boxBackground, semanticLabel, onPressed, styleOverrides: overrides } = properties;
    // Overrides named like a field of the style, such as `titleFontWeight`, are read from the
    // result. `titleFontSize` and `descriptionFontSize` are not, because the style calls these
    // values `titleSize` and `descriptionSize`; the view looks them up in `overrides` first.
    const style = useStyle(ListTileStyle, overrides);
    // An `opacityActive` of 1 sets no opacity at all, while 0.9 becomes the string "0.9". The
    // opacity during a tap is only handed over as a custom property, so that it doesn't affect the
    // tile at rest.
    const tileClass = cssClass({
      padding: style.internalPadding,
      marginBottom: style.bottomPadding,
      borderRadius: style.round,
      boxShadow: shadowToCss(style.boxShadow),
      opacity: style.opacityActive === 1 ? undefined : String(style.opacityActive),
      '--pressed-opacity': String(style.opacityDeactive),
    });
    // The padding is a custom property rather than a real one, so this class alone doesn't shrink
    // the content of the box; the value is meant for an icon.
    const boxClass = cssClass({
      width: style.widthImage,
      height: style.heightImage,
      marginInlineEnd: style.marginImage,
      borderRadius: style.roundImage,
      backgroundColor: boxBackground,
      '--padding': style.iconPadding,
    });
    // The description has three cases. A node goes to `NodeView` and brings its own look, so
    // `descriptionFontSize` and `descriptionColor` don't reach it. A string gets a `Text` with
    // both. If `text` is undefined, nothing is drawn, but an empty string still produces an empty
    // `Text`, since the check is for undefined only.
    return (
      <PressArea
        className={`${css.tile} ${tileClass}`}
        onPress={onPressed}
        label={semanticLabel}
        testId={self.root['data-testid']}
        buttonTestId={self.partName('gesture_detector')}
      >
        <TilePictureOrIcon
          className={`${css.box} ${boxClass}`}
          path={path}
          icon={icon}
          iconColor={style.iconColor}
          iconTestId={self.partName('icon')}
        />
        <div className={css.texts}>
          <Text
            className={cssClass({ marginBottom: style.bottomPaddingTitle })}
            fontSize={overrides?.titleFontSize ?? style.titleSize}
            fontWeight={style.titleFontWeight}
            testId={self.partName('title')}
          >
            {title}
          </Text>
          {typeof text === 'object' ? (
            <NodeView node={text} />
          ) : (
            text !== undefined && (
              <Text
                fontSize={overrides?.descriptionFontSize ?? style.descriptionSize}
                color={style.descriptionColor}
                testId={self.partName('text')}
              >
                {text}
              </Text>
            )
          )}
        </div>
      </PressArea>
    );
  },
  {
    older: {
      record: ListTileLegacyProperties,
      rules: { boxBackground: { from: 'boxBackground', as: convertOlder.color }, onPressed: { from: 'action' } },
    },
  },
);
