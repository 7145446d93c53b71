/*
 * Draws a link of a page document as a text inside a `Pressable`, which is disabled if the link
 * has no action. The size and the type of the link each select a suffix for the keys of the theme,
 * and values in `styleOverrides` replace those of the theme.
 */
import { look } from '../../design/look';
import { TextLinkStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { Text } from '../text/Text';
import { TextLinkDefinition } from './definitions';
import { Pressable } from './Pressable';
import css from './TextLink.module.css';

export const textLink = component(TextLinkDefinition, (properties, self) => {
  const { text, action, textLinkType, size, styleOverrides: own } = properties;
  const style = useStyle(TextLinkStyle);
  const step = steps[size];
  // A small "inLine" link reads `fontSizeSmall`, `lineHeightSmall`, `fontWeightInLine` and
  // `fontColorInLine`. Every other type counts as stand-alone, which has no underline.
  const type = textLinkType === 'inLine' ? 'InLine' : 'StandAlone';
  return (
    <Pressable
      className={`${css.link} ${look({ padding: own?.padding ?? style.padding })}`}
      onPress={action}
      testId={self.root['data-testid']}
    >
      <Text
        fontSize={own?.fontSize ?? style[`fontSize${step}`]}
        lineHeight={own?.lineHeight ?? style[`lineHeight${step}`]}
        fontWeight={own?.fontWeight ?? style[`fontWeight${type}`]}
        color={own?.fontColor ?? style[`fontColor${type}`]}
        decorations={textLinkType === 'inLine' ? underlined : undefined}
        testId={self.part('text')}
      >
        {text}
      </Text>
    </Pressable>
  );
});

const steps = { small: 'Small', medium: 'Medium', large: 'Large' } as const;
const underlined = ['underline'];
