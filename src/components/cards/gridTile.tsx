import { cssClass } from '../../design/cssClass';
import { GridTileStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { required, requiredOrNull, text } from '../../records/codecs';
import { copyWith, nested, record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { convertOlder, LegacyIconProperties } from '../convertOlder';
import { IconDefinition } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './gridTile.module.css';
import { TilePictureOrIcon } from './TilePictureOrIcon';

const GridTileStyleOverrides = record('GridTileStyleOverrides', {
  /** The radius of the corners, in pixels. */
  round: bound.real(),
  /** The opacity during a tap, from 0 to 1. */
  opacityDeactive: bound.real(),
  /** If true, the area of the image has square corners at the bottom, where the caption follows. */
  stack: bound.boolean(),
  /** If false, the caption has no background. */
  background: bound.boolean(),
  /** The space above and below the caption. */
  verticalPaddingTitle: bound.oneOf(space)(),
  /** The space around an icon. */
  padding: bound.oneOf(space)(),
  /** The colour behind the image or icon. */
  backgroundColor: bound.oneOf(color)(),
  /** The colour behind the caption. */
  textAreaColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
});

const GridTileDefinition = record('GridTileDefinition', {
  ...header,
  /** The caption. */
  text: requiredOrNull(bound.text()),
  /** The URL of the image. */
  path: bound.text(),
  /** An icon to show if there is no image. */
  icon: nested(IconDefinition)(),
  /** The text for screen readers. Default: the caption. */
  semanticLabel: bound.text(),
  /** The action that runs on a tap. */
  onPressed: action(),
  styleOverrides: nested(GridTileStyleOverrides)(),
});

const GridTileLegacyProperties = record('GridTileLegacyProperties', {
  text: required(text()),
  path: text(),
  icon: nested(LegacyIconProperties)(),
  boxBackground: text('light'),
  action: action(),
  semanticLabel: text(),
});

/**
 * A picture or an icon above its caption. If nothing limits the height of the tile, the area of the picture is square.
 */
export const gridTile = component(
  GridTileDefinition,
  (properties, self) => {
    const { text, path, icon, semanticLabel, onPressed, styleOverrides: overrides } = properties;
    const theme = useStyle(GridTileStyle);
    const style = copyWith(theme, overrides);
    const tileClass = cssClass({
      '--round': style.round,
      '--pressed-opacity': String(style.opacityDeactive),
      boxShadow: 'qx-elevation-2',
    });
    const areaClass = cssClass({
      '--padding': style.padding,
      backgroundColor: style.backgroundColor,
    });
    const captionClass = cssClass({
      paddingBlock: style.verticalPaddingTitle,
      backgroundColor: style.background ? style.textAreaColor : undefined,
    });
    return (
      <PressArea
        className={`${css.tile} ${tileClass}`}
        onPress={onPressed}
        label={semanticLabel}
        testId={self.root['data-testid']}
        buttonTestId={self.partName('gesture_detector')}
      >
        <TilePictureOrIcon
          className={`${css.area} ${style.stack ? css.stacked : ''} ${areaClass}`}
          path={path}
          icon={icon}
          iconColor={overrides?.iconColor ?? visibleIconColor(theme)}
          iconTestId={self.partName('icon')}
        />
        <Text
          className={`${css.caption} ${captionClass}`}
          fontWeight={style.textFontWeight}
          align="center"
          wrapWords={false}
          testId={self.partName('text')}
        >
          {text}
        </Text>
      </PressArea>
    );
  },
  {
    older: {
      record: GridTileLegacyProperties,
      rules: {
        onPressed: { from: 'action' },
        'styleOverrides.backgroundColor': { from: 'boxBackground', as: convertOlder.color },
      },
    },
  },
);

/**
 * Returns the theme's colour for icons, or the colour of texts if icons would be invisible: in the built-in theme,
 * icons have the same colour as the background.
 */
function visibleIconColor({ iconColor, backgroundColor }: GridTileStyle) {
  return iconColor === backgroundColor ? 'qx-color-interface-label-primary' : iconColor;
}
