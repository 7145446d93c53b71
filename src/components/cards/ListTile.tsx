/*
 * Draws a pressable tile whose measures come from the theme's `ListTileStyle` and whose contents
 * come from the properties. `look` turns both into classes, which are joined with those of the CSS
 * module. `PressArea` encloses everything, so a press anywhere on the tile leads to `onPressed`.
 * For older input, `action` takes the place of `onPressed`.
 */
import { look } from '../../design/look';
import { ListTileStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { cssShadow } from '../../design/values';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { node } from '../../engine/nodes/node';
import { isMap } from '../../records/kinds';
import { PressArea } from '../buttons/Pressable';
import { older } from '../older';
import { Icon, iconProps } from '../pictures/Icon';
import { Picture } from '../pictures/Picture';
import { Text } from '../text/Text';
import css from './ListTile.module.css';
import { ListTileDefinition, ListTileLegacyProperties } from './laterDefinitions';

/** A card of its own in a list: a picture or an icon, and beside it a title and what there is to say. */
export const listTile = component(
  ListTileDefinition,
  (properties, self) => {
    // The overrides reach only the fonts and the description colour; the measures of the tile and
    // its box stay the theme's.
    const { title, text, path, icon, boxBackground, semanticLabel, onPressed, styleOverrides: own } = properties;
    const style = useStyle(ListTileStyle);
    // An opacity of 1 is the CSS default, so it is passed as undefined. `--pressed-opacity`
    // changes nothing by itself: a style rule has to read it.
    const tile = look({
      padding: style.internalPadding,
      marginBottom: style.bottomPadding,
      borderRadius: style.round,
      boxShadow: cssShadow(style.boxShadow),
      opacity: style.opacityActive === 1 ? undefined : String(style.opacityActive),
      '--pressed-opacity': String(style.opacityDeactive),
    });
    // `marginInlineEnd` keeps the gap on the side of the texts when the page runs from right to
    // left, too.
    const box = look({
      width: style.widthImage,
      height: style.heightImage,
      marginInlineEnd: style.marginImage,
      borderRadius: style.roundImage,
      backgroundColor: boxBackground,
      '--padding': style.iconPadding,
    });
    // A non-empty `path` wins over `icon`. With neither, the box is still drawn, empty. A map in
    // `text` is read as a node; other values become strings, so 5 shows as "5", and only undefined
    // draws no description.
    return (
      <PressArea
        className={`${css.tile} ${tile}`}
        onPress={onPressed}
        label={semanticLabel}
        testId={self.root['data-testid']}
        buttonTestId={self.part('gesture_detector')}
      >
        <div className={`${css.box} ${box}`}>
          {path ? (
            <Picture path={path} fill="fitHeight" className={css.picture} />
          ) : (
            icon && <Icon {...iconProps(icon)} color={style.iconColor} testId={self.part('icon')} />
          )}
        </div>
        <div className={css.texts}>
          <Text
            className={look({ marginBottom: style.bottomPaddingTitle })}
            fontSize={own?.titleFontSize ?? style.titleSize}
            fontWeight={own?.titleFontWeight ?? style.titleFontWeight}
            testId={self.part('title')}
          >
            {title}
          </Text>
          {isMap(text) ? (
            <NodeView node={node.read(text)} />
          ) : (
            text !== undefined && (
              <Text
                fontSize={own?.descriptionFontSize ?? style.descriptionSize}
                color={own?.descriptionColor ?? style.descriptionColor}
                testId={self.part('text')}
              >
                {String(text)}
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
      rules: { boxBackground: { from: 'boxBackground', as: older.color }, onPressed: { from: 'action' } },
    },
  },
);
