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
import { Pressable } from './Pressable';
import css from './textLink.module.css';

const TextLinkStyleOverrides = record('TextLinkStyleOverrides', {
  fontWeight: bound.oneOf(fontWeight)(),
  fontColor: bound.oneOf(color)(),
  fontSize: bound.oneOf(fontSize)(),
  lineHeight: bound.oneOf(lineHeight)(),
  padding: bound.oneOf(space)(),
});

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
  const { text, action, textLinkType, size, styleOverrides: own } = properties;
  const style = useStyle(TextLinkStyle, own);
  const step = styleSizes[size];
  const type = textLinkType === 'inLine' ? 'InLine' : 'StandAlone';
  return (
    <Pressable
      className={`${css.link} ${cssClass({ padding: style.padding })}`}
      onPress={action}
      testId={self.root['data-testid']}
    >
      <Text
        fontSize={own?.fontSize ?? style[`fontSize${step}`]}
        lineHeight={own?.lineHeight ?? style[`lineHeight${step}`]}
        fontWeight={own?.fontWeight ?? style[`fontWeight${type}`]}
        color={own?.fontColor ?? style[`fontColor${type}`]}
        decorations={textLinkType === 'inLine' ? underlined : undefined}
        testId={self.partName('text')}
      >
        {text}
      </Text>
    </Pressable>
  );
});

const styleSizes = { small: 'Small', medium: 'Medium', large: 'Large' } as const;

const underlined = ['underline'];
