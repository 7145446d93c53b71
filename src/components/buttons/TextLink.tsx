import type { size } from '../../design/enumerations';
import { look } from '../../design/look';
import { TextLinkStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken, FontSizeToken, FontWeightToken, LineHeightToken, SpaceToken } from '../../design/tokens';
import type { Self } from '../../engine/nodes/component';
import { partName } from '../../engine/nodes/partName';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import { Text } from '../text/Text';
import type { TextLinkDefinition } from './definitions';
import { Pressable } from './Pressable';
import css from './TextLink.module.css';

/** The names are those of the "textLink" component in page documents. */
export interface TextLinkProps {
  readonly text: string;
  readonly action?: (() => void) | undefined;
  /** "inLine", the underlined one, when not given. */
  readonly textLinkType?: 'standAlone' | 'inLine' | undefined;
  /** "medium" when not given. */
  readonly size?: (typeof size.names)[number] | undefined;
  readonly styleOverrides?: Overrides | undefined;
  readonly testId?: string | undefined;
}

interface Overrides {
  readonly fontWeight?: FontWeightToken | undefined;
  readonly fontColor?: ColorToken | undefined;
  readonly fontSize?: FontSizeToken | undefined;
  readonly lineHeight?: LineHeightToken | undefined;
  readonly padding?: SpaceToken | undefined;
}

export function TextLink(props: TextLinkProps) {
  const { text, action, textLinkType = 'inLine', size = 'medium', styleOverrides: own = {}, testId } = props;
  const style = useStyle(TextLinkStyle);
  const step = steps[size];
  const type = textLinkType === 'inLine' ? 'InLine' : 'StandAlone';
  return (
    <Pressable
      className={`${css.link} ${look({ padding: own.padding ?? style.padding })}`}
      onPress={action}
      testId={testId}
    >
      <Text
        fontSize={own.fontSize ?? style[`fontSize${step}`]}
        lineHeight={own.lineHeight ?? style[`lineHeight${step}`]}
        fontWeight={own.fontWeight ?? style[`fontWeight${type}`]}
        color={own.fontColor ?? style[`fontColor${type}`]}
        decorations={textLinkType === 'inLine' ? underlined : undefined}
        testId={partName(testId, 'text')}
      >
        {text}
      </Text>
    </Pressable>
  );
}

/** A text link of a page document. */
export function drawTextLink({ key, ...properties }: Settled<Of<typeof TextLinkDefinition>>, { root }: Self) {
  return <TextLink {...properties} testId={root['data-testid']} />;
}

const steps = { small: 'Small', medium: 'Medium', large: 'Large' } as const;
const underlined = ['underline'];
