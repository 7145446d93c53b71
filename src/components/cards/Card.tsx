/*
 * Draws a card: a pressable column with an optional background image, header and child. The
 * component places the content, while `surface` turns border, radius, elevation and overrides into
 * classes, and is exported so that other components can share the look. Values of the document
 * come before those of the theme.
 */
import { look } from '../../design/look';
import { CardStyle } from '../../design/styles/cards';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import { PressArea } from '../buttons/Pressable';
import layout from '../layout/layout.module.css';
import { older } from '../older';
import { Picture } from '../pictures/Picture';
import { boxShadow } from './boxShadow';
import css from './Card.module.css';
import { CardDefinition, CardLegacyProperties } from './definitions';

export const card = component(
  CardDefinition,
  (properties, self) => {
    const { header, child, onPressed, backgroundImage, semanticLabel, styleOverrides } = properties;
    const style = useStyle(CardStyle);
    // `useStyle` gets no overrides here, so they are applied by hand, in this line and in
    // `surface`.
    const padding = styleOverrides?.padding ?? style.padding;
    const content = child && <NodeView node={child} />;
    // With a header, the padding moves from the card to a box around the child, so the header can
    // reach the card's edges. Without one, the card itself is padded. Passing the padding in both
    // places would indent the child twice.
    return (
      <PressArea
        className={`${layout.column} ${layout.clipped} ${css.card} ${header ? css.headed : ''} ${surface(properties, style, header ? undefined : padding)}`}
        onPress={onPressed}
        label={semanticLabel}
        testId={self.root['data-testid']}
        buttonTestId={self.part('gesture')}
      >
        {backgroundImage && (
          <Picture
            path={backgroundImage}
            fill="fill"
            fallback={null}
            className={css.image}
            testId={self.part('image')}
          />
        )}
        {header && <NodeView node={header} />}
        {header ? <div className={`${layout.box} ${look({ padding })}`}>{content}</div> : content}
      </PressArea>
    );
  },
  {
    older: {
      record: CardLegacyProperties,
      onlyWith: ['action', 'backgroundColor'],
      rules: {
        onPressed: { from: 'action' },
        'styleOverrides.backgroundColor': { from: 'backgroundColor', as: older.color },
      },
    },
  },
);

type CardProperties = Settled<Of<typeof CardDefinition>>;

/**
 * Only what `surface` reads, so a caller needs no complete card. Without `bottomPadding`, the
 * theme's value is used.
 */
interface Surface extends Pick<CardProperties, 'border' | 'cornerRadius' | 'elevation'> {
  readonly bottomPadding?: CardProperties['bottomPadding'];
  readonly styleOverrides?: Partial<NonNullable<CardProperties['styleOverrides']>> | undefined;
}

/** The look of a card. Others that stand out from the page like one have it, too. */
export function surface(card: Surface, style: CardStyle, padding: CardStyle['padding'] | number | undefined): string {
  const { border, cornerRadius, elevation, styleOverrides: own } = card;
  // Such a card gets no shadow, even if the overrides contain a `boxShadow`. With border `thin`
  // and `elevation025`, the override or else the theme's `elevation025` applies.
  const flat = border === 'none' && elevation === 'elevation025';
  // Border `none` also drops an overridden width and colour. `thin` without an override reads
  // `style.borderThin`.
  return look({
    alignItems: 'flex-start',
    padding,
    marginBottom: card.bottomPadding ?? style.bottomPadding,
    backgroundColor: own?.backgroundColor ?? style.backgroundColor,
    borderRadius: own?.cornerRadius ?? style[radii[cornerRadius]],
    borderWidth: border === 'none' ? undefined : (own?.borderWidth ?? style[borders[border]]),
    borderColor: border === 'none' ? undefined : (own?.borderColor ?? style.borderColor),
    boxShadow: flat ? undefined : own?.boxShadow ? boxShadow(own.boxShadow) : style[elevation],
  });
}

/**
 * Has no entry for `none`, so `surface` must check for it before the lookup.
 */
const borders = {
  hairline: 'borderHairline',
  thin: 'borderThin',
  thick: 'borderThick',
  heavy: 'borderHeavy',
} as const;

/**
 * Unlike the borders, `none` has an entry here, because the theme defines that radius too;
 * `radius2` reads `style.cornerRadius2`.
 */
const radii = {
  none: 'cornerRadiusNone',
  radius1: 'cornerRadius1',
  radius2: 'cornerRadius2',
  radius4: 'cornerRadius4',
  radius6: 'cornerRadius6',
  radius8: 'cornerRadius8',
} as const;
