import { cssClass } from '../../design/cssClass';
import { CardStyle } from '../../design/styles/cards';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { oneOf, real, required, text } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { convertOlder } from '../convertOlder';
import layout from '../layout/layout.module.css';
import { Picture } from '../pictures/Picture';
import { BoxShadowOverrides, toCssBoxShadow } from './boxShadow';
import css from './card.module.css';

const cardBorder = oneOf(['none', 'hairline', 'thin', 'thick', 'heavy']);

const cardRadius = oneOf(['none', 'radius1', 'radius2', 'radius4', 'radius6', 'radius8']);

const cardElevation = oneOf(['elevation025', 'elevation1', 'elevation2', 'elevation4', 'elevation6', 'elevation8']);

const CardStyleOverrides = record('CardStyleOverrides', {
  /** In pixels. Has no effect if `border` is "none". */
  borderWidth: bound.real(),
  /** The space around the child, in pixels. */
  padding: bound.real(),
  /** Has no effect if `border` is "none". */
  borderColor: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  /** In pixels. */
  cornerRadius: bound.real(),
  /** A shadow to use instead of the shadow that `elevation` selects. */
  boxShadow: nested(BoxShadowOverrides)(),
});

const CardDefinition = record('CardDefinition', {
  ...header,
  /** A node above the child. Unlike the child, the header has no space around it. */
  header: bound.node(),
  /**
   * The content of the card. Below a header, the content is centred. To fill the width, use a column with
   * `crossAxisAlignment` "stretch".
   */
  child: bound.node(),
  /** The free space below the card, in pixels. Default: the value of the theme. */
  bottomPadding: bound.real(),
  /** The URL of an image that fills the whole card, behind the header and the child. */
  backgroundImage: bound.text(),
  /** The action that runs on a tap on the card. Buttons inside the card run only their own action. */
  onPressed: action(),
  /** The text for screen readers. Default: the content of the card. */
  semanticLabel: bound.text(),
  border: bound.oneOf(cardBorder)('none'),
  cornerRadius: bound.oneOf(cardRadius)('radius4'),
  /** The size of the shadow. A card with "elevation025" and no border has no shadow. */
  elevation: bound.oneOf(cardElevation)('elevation2'),
  styleOverrides: nested(CardStyleOverrides)(),
});

const CardLegacyProperties = record('CardLegacyProperties', {
  child: required(node()),
  header: node(),
  semanticLabel: text(),
  backgroundColor: text(),
  backgroundImage: text(),
  action: action(),
  contentPadding: real(),
  bottomPadding: real(),
});

export const card = component(
  CardDefinition,
  (properties, self) => {
    const { header, child, onPressed, backgroundImage, semanticLabel, styleOverrides } = properties;
    const style = useStyle(CardStyle);
    const padding = styleOverrides?.padding ?? style.padding;
    const content = child && <NodeView node={child} />;
    return (
      <PressArea
        className={`${layout.column} ${layout.clipped} ${css.card} ${cardClass(properties, style, header ? undefined : padding)}`}
        onPress={onPressed}
        label={semanticLabel}
        testId={self.root['data-testid']}
        buttonTestId={self.partName('gesture')}
      >
        {backgroundImage && (
          <Picture
            path={backgroundImage}
            fill="fill"
            fallback={null}
            className={css.image}
            testId={self.partName('image')}
          />
        )}
        {header ? (
          <div className={layout.column}>
            <NodeView node={header} />
            <div className={`${layout.box} ${cssClass({ padding })}`}>{content}</div>
          </div>
        ) : (
          content
        )}
      </PressArea>
    );
  },
  {
    older: {
      record: CardLegacyProperties,
      onlyWith: ['action', 'backgroundColor'],
      rules: {
        onPressed: { from: 'action' },
        'styleOverrides.backgroundColor': { from: 'backgroundColor', as: convertOlder.color },
      },
    },
  },
);

type CardProperties = Resolved<RecordOf<typeof CardDefinition>>;

interface CardAppearance extends Pick<CardProperties, 'border' | 'cornerRadius' | 'elevation'> {
  readonly bottomPadding?: CardProperties['bottomPadding'];
  readonly styleOverrides?: Partial<NonNullable<CardProperties['styleOverrides']>> | undefined;
}

/**
 * Returns the CSS class for the border, background and shadow of a card. Other components that look like a card use
 * this class, too.
 */
export function cardClass(
  card: CardAppearance,
  style: CardStyle,
  padding: CardStyle['padding'] | number | undefined,
): string {
  const { border, cornerRadius, styleOverrides: overrides } = card;
  const hasBorder = border !== 'none';
  return cssClass({
    alignItems: 'flex-start',
    padding,
    marginBottom: card.bottomPadding ?? style.bottomPadding,
    backgroundColor: overrides?.backgroundColor ?? style.backgroundColor,
    borderRadius: overrides?.cornerRadius ?? style[radii[cornerRadius]],
    borderWidth: hasBorder ? (overrides?.borderWidth ?? style[borders[border]]) : undefined,
    borderColor: hasBorder ? (overrides?.borderColor ?? style.borderColor) : undefined,
    boxShadow: cardShadow(card, style),
  });
}

function cardShadow({ border, elevation, styleOverrides: overrides }: CardAppearance, style: CardStyle) {
  if (border === 'none' && elevation === 'elevation025') return undefined;
  return overrides?.boxShadow ? toCssBoxShadow(overrides.boxShadow) : style[elevation];
}

const borders = {
  hairline: 'borderHairline',
  thin: 'borderThin',
  thick: 'borderThick',
  heavy: 'borderHeavy',
} as const;

const radii = {
  none: 'cornerRadiusNone',
  radius1: 'cornerRadius1',
  radius2: 'cornerRadius2',
  radius4: 'cornerRadius4',
  radius6: 'cornerRadius6',
  radius8: 'cornerRadius8',
} as const;
