import type { ReactNode } from 'react';
import { findColorTokenByAnyName } from '../../design/colors';
import { cssClass } from '../../design/cssClass';
import { iconFontFamily, iconSize, onOff, size } from '../../design/enumerations';
import { CircularProgressStyle } from '../../design/styles/feedback';
import { useStyle } from '../../design/ThemeScope';
import { border, type ColorToken, color } from '../../design/tokens';
import { tokenValues } from '../../design/tokenValues';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { required } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { LimitedFontScale } from '../layout/mediaQuery';
import { Icon } from '../pictures/Icon';
import css from './circularProgressPavo.module.css';

const CircularProgressPavoStyleOverrides = record('CircularProgressPavoStyleOverrides', {
  /** The diameter of the ring, in pixels. */
  circleSize: bound.real(),
  /** The width of the ring's line, in pixels. */
  circleWidth: bound.real(),
  /** The colour of the ring. */
  circleColor: bound.oneOf(color)(),
  /** The width of the line that shows the progress. */
  progressWidth: bound.oneOf(border)(),
  /** How long the animation takes when the value changes, in milliseconds. */
  progressAnimationInMs: bound.integer(),
  /** The radius of the dots on the empty part of the circle. The dots appear if `trail` is "on". */
  trailWidth: bound.oneOf(border)(),
  /** The space between two dots, in pixels. */
  trailGap: bound.real(),
  /** The colour of the dots on the empty part of the circle. The dots appear if `trail` is "on". */
  trailColor: bound.oneOf(color)(),
  /** The diameter of the outer circle around the goal icon, in pixels. */
  iconContainerSize: bound.real(),
  /** The diameter of the inner circle around the goal icon, in pixels. */
  iconInnerContainerSize: bound.real(),
  /** The size of the goal icon. */
  iconSize: bound.oneOf(iconSize)(),
  /** The name of the goal icon. */
  iconName: bound.text(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
  /** The colour of the outer circle around the goal icon. */
  iconContainerColor: bound.oneOf(color)(),
  /** The colour of the inner circle around the goal icon. */
  iconInnerContainerColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
});

const CircularProgressPavoDefinition = record('CircularProgressPavoDefinition', {
  ...header,
  /** The progress, from 0 to 1. */
  value: required(bound.real(0)),
  /** A node in the middle of the ring. */
  child: bound.node(),
  /** Shows an icon at the top of the ring, where the progress ends. */
  goalIcon: bound.oneOf(onOff)('off'),
  /** Shows dots on the part of the ring that is still empty. */
  trail: bound.oneOf(onOff)('off'),
  /**
   * Up to five colours for the progress. The first colour is used below 0.5, the third from 0.5 on, and the fifth at 1.
   * The second and the fourth colour are not used. If the list is too short, its last colour replaces the missing ones.
   */
  progressColors: bound.texts(),
  size: bound.oneOf(size)('medium'),
  /** The name of the progress ring for screen readers. */
  progressSemanticsLabel: bound.text(),
  /** The text of the goal icon for screen readers. */
  goalIconSemanticsLabel: bound.text(),
  styleOverrides: nested(CircularProgressPavoStyleOverrides)(),
});

/** A progress ring that fills clockwise, with any content in its middle. */
export const circularProgressPavo = component(CircularProgressPavoDefinition, (properties, self) => {
  const { value, child, styleOverrides: overrides } = properties;
  const style = useStyle(CircularProgressStyle, overrides);
  const size = sizes[properties.size];
  const isLarge = properties.size === 'large';
  const diameter = Math.max(0, overrides?.circleSize ?? style[`circleSize${size}`]);
  const width = overrides?.circleWidth ?? style[`circleWidth${size}`];
  const goalIconSize = overrides?.iconContainerSize ?? style[`iconContainerSize${size}`];
  const hasGoalIcon = properties.goalIcon === 'on';
  const progress = Math.min(1, Math.max(0, value || 0));
  const customColors = properties.progressColors?.flatMap((name) => findColorTokenByAnyName(name) ?? []);
  const ringClass = cssClass({
    width: diameter + goalIconSize,
    height: diameter + goalIconSize,
    '--circle': style.circleColor,
    '--circle-width': width,
    '--trail': style.trailColor,
    '--progress': progressColor(value, customColors?.length ? customColors : style.progressColors),
    '--progress-width': overrides?.progressWidth ?? (isLarge ? style.progressWidthLarge : style.progressWidthDefault),
    '--pace': `${overrides?.progressAnimationInMs ?? style.progressDurationMs}ms`,
  });
  const contentClass = cssClass({
    width: diameter,
    height: diameter,
    padding: width,
    paddingTop: hasGoalIcon ? Math.max(width, goalIconSize / 2) : undefined,
  });
  const circleProps = { cx: '50%', cy: '50%', r: diameter / 2 };
  return (
    <div {...self.root} className={`${css.ring} ${ringClass}`}>
      <svg
        width={diameter}
        height={diameter}
        role="progressbar"
        aria-label={properties.progressSemanticsLabel}
        aria-valuenow={Math.round(progress * 100)}
      >
        <circle {...circleProps} className={css.circle} />
        {properties.trail === 'on' && <DotsOnEmptyPart diameter={diameter} properties={properties} />}
        <circle {...circleProps} className={css.progress} pathLength={1} style={{ strokeDashoffset: 1 - progress }} />
      </svg>
      {child && (
        <div className={`${css.middle} ${contentClass}`}>
          {/* Limit the font size, because very large text would not fit into the ring. */}
          <LimitedFontScale maxScale={1.25}>
            <NodeView node={child} />
          </LimitedFontScale>
        </div>
      )}
      {hasGoalIcon && <GoalIcon properties={properties} self={self} />}
    </div>
  );
});

type RingProperties = Resolved<RecordOf<typeof CircularProgressPavoDefinition>>;

/** The small dots on the part of the progress ring that is still empty. */
function DotsOnEmptyPart({ diameter, properties }: { diameter: number; properties: RingProperties }): ReactNode {
  const { dotRadius, gap } = readDotSizes(properties, useStyle(CircularProgressStyle));
  const dotCount = countDots(Math.PI * diameter, dotRadius, gap);
  if (dotCount === 0) return null;
  return (
    <circle
      cx="50%"
      cy="50%"
      r={diameter / 2}
      className={css.trail}
      // `pathLength` sets the number of dots, because the style sheet draws one dot for each unit of length.
      pathLength={dotCount}
      strokeWidth={2 * dotRadius}
    />
  );
}

/** Returns the radius of the dots and the space between them, in pixels. */
function readDotSizes({ size, styleOverrides: overrides }: RingProperties, style: CircularProgressStyle) {
  const defaultRadius = size === 'small' ? style.trailWidthSmall : style.trailWidthDefault;
  return {
    // In spite of its name, `trailWidth` is the radius of a dot in documents and themes.
    dotRadius: tokenValues.border[overrides?.trailWidth ?? defaultRadius],
    gap: overrides?.trailGap ?? style[`trailGap${sizes[size]}`],
  };
}

/**
 * Returns how many dots fit on a ring. An odd number is rounded up, so that there is a dot at the top and one at the
 * bottom.
 */
function countDots(circumference: number, dotRadius: number, gap: number): number {
  const dotDistance = 2 * dotRadius + gap;
  if (dotDistance <= 0) return 0;
  // A little space is reserved, so that the last dot doesn't touch the first one.
  const count = Math.max(0, Math.floor((circumference - dotRadius) / dotDistance));
  return count + (count % 2);
}

/** The goal icon at the top of the ring. Behind the icon are a small disc and a larger one. */
function GoalIcon({ properties, self }: { properties: RingProperties; self: Self }): ReactNode {
  const { size, goalIconSemanticsLabel: label, styleOverrides: overrides } = properties;
  const style = useStyle(CircularProgressStyle, overrides);
  const outerSize = overrides?.iconContainerSize ?? style[`iconContainerSize${sizes[size]}`];
  const innerSize = overrides?.iconInnerContainerSize ?? style[`iconInnerContainerSize${sizes[size]}`];
  return (
    <Disc size={outerSize} color={style.iconContainerColor} className={css.goal}>
      <Disc size={innerSize} color={style.iconInnerContainerColor}>
        <Icon
          name={style.iconName}
          family={style.iconFontFamily}
          size={overrides?.iconSize ?? style[`iconSize${sizes[size]}`]}
          color={style.iconColor}
          label={label}
          testId={self.partName('icon')}
        />
      </Disc>
    </Disc>
  );
}

interface DiscProps {
  /** The diameter in pixels. */
  readonly size: number;
  readonly color: ColorToken;
  readonly className?: string | undefined;
  readonly children: ReactNode;
}

function Disc({ size, color, className = '', children }: DiscProps): ReactNode {
  const { iconContainerRadius: borderRadius } = useStyle(CircularProgressStyle);
  const discClass = cssClass({ width: size, height: size, backgroundColor: color, borderRadius });
  return <div className={`${css.disc} ${discClass} ${className}`}>{children}</div>;
}

const sizes = { small: 'Small', medium: 'Medium', large: 'Large' } as const;

/**
 * Returns the first colour for values below 0.5, the third from 0.5 on, and the fifth for 1. If the list is too short,
 * its last colour is used instead.
 */
function progressColor(value: number, colors: readonly ColorToken[]): ColorToken | undefined {
  let index = 0;
  if (value >= 0.5) index = 2;
  if (value === 1) index = 4;
  return colors[index] ?? colors.at(-1) ?? CircularProgressStyle.defaults.progressColors.at(-1);
}
