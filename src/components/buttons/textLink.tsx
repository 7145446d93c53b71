/*
 * Draws a link as an unstyled button around a text. The size and the link type of the document
 * pick entries of the theme's style by name, and overrides of the document take precedence over
 * them. A link without an action is passed on without a press handler.
 */
import { cssClass } from '../../design/cssClass';
import { size } from '../../design/enumerations';
import { TextLinkStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import { color, fontSize, fontWeight, lineHeight, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf, required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { Text } from '../text/Text';
import css from './textLink.module.css';
import { UnstyledButton } from './UnstyledButton';

/**
 * `padding` is read through `useStyle`, the other overrides directly in the component, because the
 * theme has several entries for them, one per size or link type.
 */
const TextLinkStyleOverrides = record('TextLinkStyleOverrides', {
  fontWeight: bound.oneOf(fontWeight)(),
  fontColor: bound.oneOf(color)(),
  fontSize: bound.oneOf(fontSize)(),
  lineHeight: bound.oneOf(lineHeight)(),
  padding: bound.oneOf(space)(),
});

/**
 * `size` needs its default: without one, the lookup below would ask the style for
 * `fontSizeundefined`.
 */
const TextLinkDefinition = record('TextLinkDefinition', {
  ...header,
  text: required(bound.text()),
  /** "inLine" is underlined, for links within a text. "standAlone" is not underlined. */
  textLinkType: bound.oneOf(oneOf(['standAlone', 'inLine']))('inLine'),
  size: bound.oneOf(size)('medium'),
  /** The action that runs on a tap. A link without an action is disabled. */
  action: action(),
  styleOverrides: nested(TextLinkStyleOverrides)(),
});

export const textLink = component(TextLinkDefinition, (properties, self) => {
  const { text, action, textLinkType, size, styleOverrides: overrides } = properties;
  const style = useStyle(TextLinkStyle, overrides);
  // Completes the style names: `small` gives `Small`, and so `fontSizeSmall` and
  // `lineHeightSmall`.
  const sizeName = styleSizes[size];
  // Weight and colour depend on the link type, not on the size: `inLine` reads `fontWeightInLine`
  // and `fontColorInLine`.
  const typeName = textLinkType === 'inLine' ? 'InLine' : 'StandAlone';
  return (
    <UnstyledButton
      className={`${css.link} ${cssClass({ padding: style.padding })}`}
      onPress={action}
      testId={self.root['data-testid']}
    >
      <Text
        fontSize={overrides?.fontSize ?? style[`fontSize${sizeName}`]}
        lineHeight={overrides?.lineHeight ?? style[`lineHeight${sizeName}`]}
        fontWeight={overrides?.fontWeight ?? style[`fontWeight${typeName}`]}
        color={overrides?.fontColor ?? style[`fontColor${typeName}`]}
        decorations={textLinkType === 'inLine' ? underlined : undefined}
        testId={self.partName('text')}
      >
        {text}
      </Text>
    </UnstyledButton>
  );
});

/**
 * The values must match the endings of the property names in `TextLinkStyle`.
 */
const styleSizes = { small: 'Small', medium: 'Medium', large: 'Large' } as const;

/**
 * Kept outside the component so that each render passes the same array.
 */
const underlined = ['underline'];
