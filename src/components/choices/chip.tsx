import { cssClass } from '../../design/cssClass';
import { iconFontFamily } from '../../design/enumerations';
import { ChipStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { color, fontFamily, fontSize, fontWeight, lineHeight } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf, required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { Icon, IconDefinition, iconPropsFromDocument } from '../pictures/Icon';
import { Text } from '../text/Text';
import { useInput } from '../useInput';
import css from './chip.module.css';
import { useFormValue } from './useFormValue';

const ChipStyleOverrides = record('ChipStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
  checkIconColor: bound.oneOf(color)(),
  /** In pixels. */
  checkIconSize: bound.real(),
  /** In pixels. */
  leftIconSize: bound.real(),
  fontFamily: bound.oneOf(fontFamily)(),
  fontWeight: bound.oneOf(fontWeight)(),
  fontSize: bound.oneOf(fontSize)(),
  lineHeight: bound.oneOf(lineHeight)(),
  defaultLabelColor: bound.oneOf(color)(),
  disabledLabelColor: bound.oneOf(color)(),
  defaultIconRemoveColor: bound.oneOf(color)(),
  disabledIconRemoveColor: bound.oneOf(color)(),
  defaultLeftIconColor: bound.oneOf(color)(),
  disabledLeftIconColor: bound.oneOf(color)(),
  /** The icon of a selected chip. */
  checkIconName: bound.text(),
  checkIconFontFamily: bound.oneOf(iconFontFamily)(),
  /** The icon at the end of a removable chip. */
  closeIconName: bound.text(),
  closeIconFontFamily: bound.oneOf(iconFontFamily)(),
});

const ChipDefinition = record('ChipDefinition', {
  ...header,
  label: required(bound.text()),
  /** An icon before the label. A selected chip shows a check mark instead, unless it is removable. */
  leftIcon: nested(IconDefinition)(),
  /** The action that runs whenever the chip is selected or deselected. */
  onTap: action(),
  /** Has no effect. */
  onSaved: action(),
  /** If true, shoppers can't change the chip. */
  disabled: bound.boolean(false),
  /** Whether the chip is initially selected. */
  selected: bound.boolean(false),
  /** The text for screen readers. Default: the label. */
  semanticLabel: bound.text(),
  /**
   * "removable" shows an "x" after the label, for filters that are already active. A tap doesn't remove the chip from
   * the page: the response to `onTap` must do that.
   */
  variant: bound.oneOf(oneOf(['nonRemovable', 'removable']))('nonRemovable'),
  /** The name under which the value ("true" or "false") is sent to the backend. */
  formId: bound.text(''),
  styleOverrides: nested(ChipStyleOverrides)(),
});

/** A small label that shoppers tap to select or deselect it. */
export const chip = component(
  ChipDefinition,
  ({ label, leftIcon, disabled, semanticLabel, variant, formId, onTap, styleOverrides: overrides = {} }, self) => {
    const style = useStyle(ChipStyle, overrides);
    const choice = useInput(
      self,
      (latest) => latest.selected,
      (chosen) => ({ [formId]: String(chosen) }),
    );
    const isChosen = choice.current();
    const isRemovable = variant === 'removable';
    const isChecked = isChosen && !isRemovable;
    const isHighlighted = isRemovable || isChecked;
    useFormValue(() => {
      if (!disabled) choice.addToRequest();
    });
    const press = () => {
      const next = !choice.current();
      choice.set(next);
      choice.run(onTap, String(next));
    };
    const highlightColor = disabled ? style.backgroundDisabledColor : style.backgroundHighlightColor;
    const faceClass = cssClass({
      minHeight: style.height,
      paddingBlock: `${style.topPadding} ${style.bottomPadding}`,
      paddingInline: `${isChecked || leftIcon ? style.leftPadding : style.rightPadding} ${style.rightPadding}`,
      background: overrides.backgroundColor ?? (isHighlighted ? highlightColor : style.backgroundDefaultColor),
      '--line': isHighlighted ? 0 : style.borderWidth,
      '--line-color': style.borderColor,
      borderRadius: style.cornerRadius,
    });
    return (
      <UnstyledButton
        className={`${css.chip} ${faceClass}`}
        onPress={press}
        disabled={disabled}
        label={semanticLabel}
        aria-pressed={isChosen}
        testId={self.root['data-testid']}
      >
        {isChecked ? (
          <span className={cssClass({ marginInlineEnd: style.leftIconPadding })}>
            <Icon
              name={style.checkIconName}
              family={style.checkIconFontFamily}
              size={overrides.checkIconSize ?? 'medium'}
              color={style.checkIconColor}
              testId={self.partName('icon')}
            />
          </span>
        ) : (
          leftIcon && (
            <span className={cssClass({ marginInline: style.leftIconPadding })}>
              <Icon
                {...iconPropsFromDocument(leftIcon)}
                size={overrides.leftIconSize ?? 'medium'}
                color={disabled ? style.disabledLeftIconColor : style.defaultLeftIconColor}
                label={undefined}
                testId={self.partName('icon')}
              />
            </span>
          )
        )}
        <Text
          className={css.label}
          maxLines={1}
          textOverflow="wrap"
          color={disabled ? style.disabledLabelColor : style.defaultLabelColor}
          fontFamily={style.fontFamily}
          fontSize={style.fontSize}
          fontWeight={style.fontWeight}
          lineHeight={style.lineHeight}
          testId={self.partName('label')}
        >
          {label}
        </Text>
        {isRemovable && (
          <span className={cssClass({ marginInlineStart: style.iconRemoveLeftPadding })}>
            <Icon
              name={style.closeIconName}
              family={style.closeIconFontFamily}
              size="tiny"
              color={disabled ? style.disabledIconRemoveColor : style.defaultIconRemoveColor}
              testId={self.partName('close_icon')}
            />
          </span>
        )}
      </UnstyledButton>
    );
  },
);
