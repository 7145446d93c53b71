import type { ReactNode } from 'react';
import { look } from '../../design/look';
import { CardStyle } from '../../design/styles/cards';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { partName } from '../../engine/nodes/partName';
import { PressArea } from '../buttons/Pressable';
import layout from '../layout/layout.module.css';
import { older } from '../older';
import { Picture } from '../pictures/Picture';
import { boxShadow, type ShadowOverrides } from './boxShadow';
import css from './Card.module.css';
import {
  CardDefinition,
  CardLegacyProperties,
  type cardBorder,
  type cardElevation,
  type cardRadius,
} from './definitions';

/** The names are those of the "card" component in page documents. */
export interface CardProps {
  /** Stands above the content and reaches the card's edges. */
  readonly header?: ReactNode;
  readonly children?: ReactNode;
  /** What a tap on the card does. Buttons inside it act alone. */
  readonly onPressed?: (() => void) | undefined;
  readonly semanticLabel?: string | undefined;
  /** Covers the whole card, behind header and content. */
  readonly backgroundImage?: string | undefined;
  /** "none" when not given. */
  readonly border?: (typeof cardBorder.names)[number] | undefined;
  /** "radius4" when not given. */
  readonly cornerRadius?: (typeof cardRadius.names)[number] | undefined;
  /** "elevation2" when not given. "elevation025" without a border is no shadow at all. */
  readonly elevation?: (typeof cardElevation.names)[number] | undefined;
  /** The free space below the card; the theme's when not given. */
  readonly bottomPadding?: number | undefined;
  readonly styleOverrides?: Overrides | undefined;
  readonly testId?: string | undefined;
}

interface Overrides {
  readonly borderWidth?: number | undefined;
  readonly padding?: number | undefined;
  readonly borderColor?: ColorToken | undefined;
  readonly backgroundColor?: ColorToken | undefined;
  readonly cornerRadius?: number | undefined;
  readonly boxShadow?: ShadowOverrides | undefined;
}

export function Card(props: CardProps) {
  const { header, children, onPressed, backgroundImage, testId } = props;
  const style = useStyle(CardStyle);
  const padding = props.styleOverrides?.padding ?? style.padding;
  return (
    <PressArea
      className={`${layout.column} ${css.card} ${surface(props, style, header ? undefined : padding)}`}
      onPress={onPressed}
      label={props.semanticLabel}
      testId={testId}
      buttonTestId={partName(testId, 'gesture')}
    >
      {backgroundImage && (
        <Picture
          path={backgroundImage}
          fill="fill"
          fallback={null}
          className={css.image}
          testId={partName(testId, 'image')}
        />
      )}
      {header}
      {header ? (
        <div className={`${layout.column} ${look({ alignItems: 'flex-start', padding })}`}>{children}</div>
      ) : (
        children
      )}
    </PressArea>
  );
}

function surface(props: CardProps, style: CardStyle, padding: CardStyle['padding'] | number | undefined): string {
  const { border = 'none', cornerRadius = 'radius4', elevation = 'elevation2', styleOverrides: own } = props;
  const flat = border === 'none' && elevation === 'elevation025';
  return look({
    alignItems: 'flex-start',
    padding,
    marginBottom: props.bottomPadding ?? style.bottomPadding,
    backgroundColor: own?.backgroundColor ?? style.backgroundColor,
    borderRadius: own?.cornerRadius ?? style[radii[cornerRadius]],
    borderWidth: border === 'none' ? undefined : (own?.borderWidth ?? style[borders[border]]),
    borderColor: border === 'none' ? undefined : (own?.borderColor ?? style.borderColor),
    boxShadow: flat ? undefined : own?.boxShadow ? boxShadow(own.boxShadow) : style[elevation],
  });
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

export const card = component(
  CardDefinition,
  ({ key, header, child, ...properties }, self) => (
    <Card {...properties} header={header && <NodeView node={header} />} testId={self.root['data-testid']}>
      {child && <NodeView node={child} />}
    </Card>
  ),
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
