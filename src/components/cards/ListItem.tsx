import { look } from '../../design/look';
import { ListItemStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { partName } from '../../engine/nodes/partName';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { PressArea } from '../buttons/Pressable';
import { older } from '../older';
import { Icon, type IconProps, iconProps } from '../pictures/Icon';
import { Picture } from '../pictures/Picture';
import { Text } from '../text/Text';
import { Divider } from './Divider';
import css from './ListItem.module.css';
import { ListItemDefinition, ListItemLegacyProperties } from './laterDefinitions';

/** One row of a list. */
export const listItem = component(
  ListItemDefinition,
  ({ key, ...properties }, self) => {
    const { leadingImage, leadingIcon, trailingIcon, padding, styleOverrides: own } = properties;
    const style = useStyle(ListItemStyle);
    const row = look({
      '--height': leadingImage ? style.heightWithImage : style.heightWithoutImage,
      '--sides': own?.horizontalPadding ?? (padding === 'padding0' ? 0 : style[padding]),
      '--icon-gap': style.iconInnerPadding,
      background: properties.selected
        ? (own?.selectedColor ?? style.selectedColor)
        : (own?.defaultColor ?? style.defaultColor),
    });
    const image = look({ width: style.imageWidth });
    return (
      <PressArea
        className={`${css.item} ${row}`}
        onPress={properties.onPressed}
        current={properties.selected}
        label={properties.semanticLabel}
        testId={self.root['data-testid']}
        buttonTestId={self.part('item')}
      >
        {leadingImage && <Picture path={leadingImage} fill={style.imageFill} className={`${css.image} ${image}`} />}
        {leadingIcon && !leadingImage && (
          <span className={css.leading}>
            <ItemIcon icon={iconProps(leadingIcon)} onPressed={properties.leadingIconOnPressed} />
          </span>
        )}
        <ItemText {...properties} style={style} testId={self.part('text_list_item')} />
        {trailingIcon && (
          <span className={css.trailing}>
            <ItemIcon
              icon={iconProps(trailingIcon)}
              onPressed={properties.trailingIconOnPressed}
              testId={self.part('icon_list_item')}
            />
          </span>
        )}
        {!properties.last && (
          <Divider
            styleOverrides={{ topMargin: style.dividerTopMargin, bottomMargin: style.dividerBottomMargin }}
            className={css.divider}
          />
        )}
      </PressArea>
    );
  },
  {
    older: {
      record: ListItemLegacyProperties,
      rules: {
        leadingIcon: { from: 'prefixIcon', as: older.icon },
        trailingIcon: { from: 'suffixIcon', as: older.icon },
        leadingImage: { from: 'background' },
        onPressed: { from: 'action' },
        subText: { join: ['subTextLabel', 'subText'], wins: true },
        'styleOverrides.horizontalPadding': { from: 'horizontalPadding', when: (_, { padding }) => !padding },
      },
    },
  },
);

function ItemText({ text, subText, leadingImage, textOverflow, style, testId }: ItemTextProps) {
  const words = (
    <Text
      className={`${css.text} ${look({ marginBlock: `${style.textVerticalPadding} ${subText ? '0' : style.textVerticalPadding}` })}`}
      fontFamily={style.fontFamily}
      fontSize={style.fontSize}
      minFontSize={style.fontSize}
      fontWeight={leadingImage ? style.fontWeightWithImage : style.fontWeightWithoutImage}
      lineHeight={style.lineHeight}
      textOverflow={textOverflow ?? style.defaultTextOverflow}
      testId={partName(testId, 'text')}
    >
      {text}
    </Text>
  );
  if (!subText) return words;
  return (
    <div className={css.texts}>
      {words}
      <Text
        className={look({ marginBottom: style.textVerticalPadding })}
        fontSize={style.subTextFontSize}
        color={style.subTextColor}
      >
        {subText}
      </Text>
    </div>
  );
}

type ItemProperties = Settled<Of<typeof ListItemDefinition>>;

interface ItemTextProps extends Pick<ItemProperties, 'text' | 'subText' | 'leadingImage' | 'textOverflow'> {
  readonly style: ListItemStyle;
  readonly testId?: string | undefined;
}

function ItemIcon({ icon, onPressed, testId }: ItemIconProps) {
  if (!onPressed) return <Icon {...icon} size="large" color="qx-color-neutral-100" testId={partName(testId, 'icon')} />;
  return <IconButton icon={icon} variant="inherit" onTap={onPressed} testId={partName(testId, 'icon_button')} />;
}

interface ItemIconProps {
  readonly icon: IconProps;
  readonly onPressed?: (() => void) | undefined;
  readonly testId?: string | undefined;
}
