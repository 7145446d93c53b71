import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { iconFontFamily } from '../../design/enumerations';
import { PaginationStyle } from '../../design/styles/tabsAndMenus';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf, required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import { useInput } from '../useInput';
import css from './pagination.module.css';

const PaginationStyleOverrides = record('PaginationStyleOverrides', {
  fontFamily: bound.text(),
  /** The colour of the text in the state "defaults". */
  fontColorDefault: bound.oneOf(color)(),
  /** The colour of the text in the state "disabled". */
  fontColorDisabled: bound.oneOf(color)(),
  /** The colour of the text in the state "focus". */
  fontColorFocus: bound.oneOf(color)(),
  /** The colour of the text in the state "filled". */
  fontColorFilled: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  iconColorDisabled: bound.oneOf(color)(),
  borderColorButton: bound.oneOf(color)(),
  /** The colour of the border around the text in all states except "focus" and "filled". */
  borderColorIndicator: bound.oneOf(color)(),
  /** The colour of the border around the text in the states "focus" and "filled". */
  borderColorIndicatorFilledFocus: bound.oneOf(color)(),
  /** The icon of the button for the previous page. */
  leftIcon: bound.text(),
  /** The icon of the button for the next page. */
  rightIcon: bound.text(),
  iconFontFamilyLeft: bound.oneOf(iconFontFamily)(),
  iconFontFamilyRight: bound.oneOf(iconFontFamily)(),
});

const PaginationDefinition = record('PaginationDefinition', {
  ...header,
  /** The number of pages. */
  size: bound.integer(1),
  /** The name of the control for screen readers. */
  semanticLabel: bound.text(),
  /** The text of the button for the previous page, for screen readers. */
  semanticMinus: bound.text(),
  /** The text of the button for the next page, for screen readers. */
  semanticPlus: bound.text(),
  /** The text between the current page and the number of pages, such as "of" in "2 of 5". */
  preposition: required(bound.text('/')),
  /**
   * "disabled" ignores taps. "focus" has a border around the text. "filled" also has a border, and shows only the
   * current page.
   */
  state: bound.oneOf(oneOf(['defaults', 'disabled', 'focus', 'filled']))('defaults'),
  /**
   * The action that runs when the shopper changes the page. The backend receives the number of the new page as
   * `indexValue`, counted from 1.
   */
  onChanged: action(),
  styleOverrides: nested(PaginationStyleOverrides)(),
});

/** Shows the current page and the number of pages, between a button for the previous and one for the next page. */
export const pagination = component(
  PaginationDefinition,
  (properties, self) => {
    const { preposition, state, onChanged } = properties;
    const { fontFamily, ...overrides } = properties.styleOverrides ?? {};
    // If there are no pages, the component shows page 1 of 1.
    const size = Math.max(properties.size, 1);
    const style = useStyle(PaginationStyle, overrides);
    const input = useInput(
      self,
      () => 1,
      (chosen) => ({ indexValue: String(Math.min(chosen, size)) }),
    );
    const page = Math.min(input.current(), size);
    const hasFrame = state === 'focus' || state === 'filled';
    const colors = {
      defaults: style.fontColorDefault,
      disabled: style.fontColorDisabled,
      focus: style.fontColorFocus,
      filled: style.fontColorFilled,
    };

    const formatPosition = (number: number) => `${number} ${preposition} ${size}`;

    const renderButton = (side: 'previous' | 'next') => {
      const target = side === 'previous' ? page - 1 : page + 1;
      const isEnabled = state !== 'disabled' && target >= 1 && target <= size;
      const label = side === 'previous' ? properties.semanticMinus : properties.semanticPlus;
      return (
        <StepButton
          side={side}
          style={style}
          isEnabled={isEnabled}
          label={label ?? formatPosition(isEnabled ? target : page)}
          onPress={() => {
            input.set(target);
            input.run(onChanged, String(target));
          }}
          self={self}
        />
      );
    };

    const pageClass = cssClass({
      minWidth: style.widthPageIndicator,
      minHeight: style.heightComponent,
      borderStyle: 'solid',
      borderWidth: hasFrame ? style.borderPageIndicator : `${style.borderPageIndicator} 0`,
      borderColor: hasFrame ? style.borderColorIndicatorFilledFocus : style.borderColorIndicator,
    });
    return (
      <div {...self.root} {...ariaAttributes(properties.semanticLabel)} className={css.strip}>
        {renderButton('previous')}
        <div className={`${css.page} ${pageClass}`} aria-live="polite">
          <Text
            color={colors[state]}
            fontFamily={style.fontFamily}
            fontSize={style.fontSize}
            fontWeight={style.fontWeight}
            lineHeight={style.lineHeights}
            styleOverrides={{ fontFamily }}
            testId={self.partName('text')}
          >
            {state === 'filled' ? String(page) : formatPosition(page)}
          </Text>
        </div>
        {renderButton('next')}
      </div>
    );
  },
  { padding: 'no' },
);

interface StepButtonProps {
  readonly side: 'previous' | 'next';
  readonly style: PaginationStyle;
  readonly isEnabled: boolean;
  readonly label: string;
  readonly onPress: () => void;
  readonly self: Self;
}

function StepButton({ side, style, isEnabled, label, onPress, self }: StepButtonProps): ReactNode {
  const radius = style.cornerRadiusButton;
  const cornerStyles =
    side === 'previous'
      ? { borderStartStartRadius: radius, borderEndStartRadius: radius }
      : { borderStartEndRadius: radius, borderEndEndRadius: radius };
  const buttonClass = cssClass({
    ...cornerStyles,
    width: style.widthButtons,
    minHeight: style.heightComponent,
    backgroundColor: style.backgroundColor,
    border: `${style.borderButton} solid ${style.borderColorButton}`,
    color: isEnabled ? style.iconColor : style.iconColorDisabled,
  });
  const icon =
    side === 'previous'
      ? { name: style.leftIcon, family: style.iconFontFamilyLeft }
      : { name: style.rightIcon, family: style.iconFontFamilyRight };
  return (
    <UnstyledButton
      className={`${css.button} ${buttonClass}`}
      label={label}
      disabled={!isEnabled}
      onPress={onPress}
      testId={self.partName(`${side}_button`)}
    >
      <Icon {...icon} size={style.iconSize} testId={self.partName('icon')} />
    </UnstyledButton>
  );
}
