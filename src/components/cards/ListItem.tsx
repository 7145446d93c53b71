import { cssClass } from '../../design/cssClass';
import { textOverflow } from '../../design/enumerations';
import { ListItemStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound, knownNameOf } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/resolveProperties';
import { boolean, oneOf, real, required, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { PressArea } from '../buttons/UnstyledButton';
import { convertOlder, LegacyIconProperties } from '../convertOlder';
import { Icon, IconDefinition, type IconProps, iconPropsFromDocument } from '../pictures/Icon';
import { Picture } from '../pictures/Picture';
import { Text } from '../text/Text';
import { Divider } from './Divider';
import css from './ListItem.module.css';

const listItemPadding = oneOf(['padding0', 'padding16', 'padding24']);

const ListItemStyleOverrides = record('ListItemStyleOverrides', {
  /** The background colour. */
  defaultColor: bound.oneOf(color)(),
  /** The background colour while the item is selected. */
  selectedColor: bound.oneOf(color)(),
  /** The space to the left and right of the content, in pixels. If it is given, `padding` is ignored. */
  horizontalPadding: bound.real(),
});

const ListItemDefinition = record('ListItemDefinition', {
  ...header,
  text: required(bound.text()),
  /** The space to the left and right of the content: 0, 16 or 24 pixels in the default theme. */
  padding: bound.oneOf(listItemPadding)('padding16'),
  /** An icon before the text. It is not shown if there is a `leadingImage`. */
  leadingIcon: nested(IconDefinition)(),
  /** The action that runs on a tap on the `leadingIcon`, instead of the item's own action. */
  leadingIconOnPressed: action(),
  /** An icon after the text. */
  trailingIcon: nested(IconDefinition)(),
  /** The action that runs on a tap on the `trailingIcon`, instead of the item's own action. */
  trailingIconOnPressed: action(),
  /** The URL of an image before the text. */
  leadingImage: bound.text(),
  /** Removes the line below the item. Use this for the last item of a list. */
  last: bound.boolean(false),
  /** The text for screen readers. Default: the content of the item. */
  semanticLabel: bound.text(),
  /** What happens to a text that is too long. Default: the theme decides. */
  textOverflow: knownNameOf(textOverflow)(),
  /** The action that runs on a tap. */
  onPressed: action(),
  /** Highlights the item. */
  selected: bound.boolean(false),
  styleOverrides: nested(ListItemStyleOverrides)(),
  /** A second line in a smaller font. */
  subText: bound.text(),
  /** A text before the `subText`, in the same line. Only older documents use this property. */
  subTextLabel: bound.text(),
});

const ListItemLegacyProperties = record('ListItemLegacyProperties', {
  first: boolean(false),
  selected: boolean(),
  text: required(text()),
  horizontalPadding: real(),
  suffixIcon: nested(LegacyIconProperties)(),
  prefixIcon: nested(LegacyIconProperties)(),
  background: text(),
  action: action(),
  semanticLabel: text(),
});

type ListItemProps = Props<typeof ListItemDefinition, CodeProps>;

interface CodeProps {
  /** The maximum number of lines of the text. Default: no limit. */
  readonly maxLines?: number | undefined;
}

/** A row of a list: a text, with an icon or image before it and an icon after it. */
export function ListItem({ padding = 'padding16', styleOverrides: overrides, testId, ...props }: ListItemProps) {
  const { leadingImage, leadingIcon, trailingIcon } = props;
  const style = useStyle(ListItemStyle, overrides);
  const rowClass = cssClass({
    '--height': leadingImage ? style.heightWithImage : style.heightWithoutImage,
    '--sides': overrides?.horizontalPadding ?? (padding === 'padding0' ? 0 : style[padding]),
    '--icon-gap': style.iconInnerPadding,
    background: props.selected ? style.selectedColor : style.defaultColor,
  });
  const imageClass = cssClass({ width: style.imageWidth });
  return (
    <PressArea
      className={`${css.item} ${rowClass}`}
      onPress={props.onPressed}
      current={props.selected}
      label={props.semanticLabel}
      testId={testId}
      buttonTestId={partName(testId, 'item')}
    >
      {leadingImage && <Picture path={leadingImage} fill={style.imageFill} className={`${css.image} ${imageClass}`} />}
      {leadingIcon && !leadingImage && (
        <span className={css.leading}>
          <ItemIcon icon={iconPropsFromDocument(leadingIcon)} onPressed={props.leadingIconOnPressed} />
        </span>
      )}
      <ItemText {...props} style={style} testId={partName(testId, 'text_list_item')} />
      {trailingIcon && (
        <span className={css.trailing}>
          <ItemIcon
            icon={iconPropsFromDocument(trailingIcon)}
            onPressed={props.trailingIconOnPressed}
            testId={partName(testId, 'icon_list_item')}
          />
        </span>
      )}
      {!props.last && (
        <Divider
          styleOverrides={{ topMargin: style.dividerTopMargin, bottomMargin: style.dividerBottomMargin }}
          className={css.divider}
        />
      )}
    </PressArea>
  );
}

export const listItem = component(
  ListItemDefinition,
  ({ key, ...properties }, self) => <ListItem {...properties} testId={self.root['data-testid']} />,
  {
    older: {
      record: ListItemLegacyProperties,
      rules: {
        leadingIcon: { from: 'prefixIcon', as: convertOlder.icon },
        trailingIcon: { from: 'suffixIcon', as: convertOlder.icon },
        leadingImage: { from: 'background' },
        onPressed: { from: 'action' },
        'styleOverrides.horizontalPadding': { from: 'horizontalPadding', when: (_, { padding }) => !padding },
      },
    },
  },
);

function ItemText({ text, leadingImage, textOverflow, maxLines, style, testId, ...subTexts }: ItemTextProps) {
  const subText = [subTexts.subTextLabel, subTexts.subText].filter(Boolean).join(' ');
  const bottomMargin = subText ? '0' : style.textVerticalPadding;
  const mainText = (
    <Text
      className={`${css.text} ${cssClass({ marginBlock: `${style.textVerticalPadding} ${bottomMargin}` })}`}
      fontFamily={style.fontFamily}
      fontSize={style.fontSize}
      minFontSize={style.fontSize}
      fontWeight={leadingImage ? style.fontWeightWithImage : style.fontWeightWithoutImage}
      lineHeight={style.lineHeight}
      textOverflow={textOverflow ?? style.defaultTextOverflow}
      maxLines={maxLines}
      testId={partName(testId, 'text')}
    >
      {text}
    </Text>
  );
  if (!subText) return mainText;
  return (
    <div className={css.texts}>
      {mainText}
      <Text
        className={cssClass({ marginBottom: style.textVerticalPadding })}
        fontSize={style.subTextFontSize}
        color={style.subTextColor}
      >
        {subText}
      </Text>
    </div>
  );
}

interface ItemTextProps
  extends Pick<
    ListItemProps,
    'text' | 'subText' | 'subTextLabel' | 'leadingImage' | 'textOverflow' | 'maxLines' | 'testId'
  > {
  readonly style: ListItemStyle;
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
