import type { ReactNode } from 'react';
import { type CssDeclarations, cssClass } from '../../design/cssClass';
import { smallToXlarge } from '../../design/enumerations';
import { SkeletonLoaderStyle } from '../../design/styles/feedback';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/resolveProperties';
import { boolean, oneOf, real, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import { Picture } from '../pictures/Picture';
import css from './skeletonLoader.module.css';

const SkeletonLoaderStyleOverrides = record('SkeletonLoaderStyleOverrides', {
  /** In pixels, for the variant "single". */
  height: bound.real(),
  /** In pixels, for the variant "single". */
  width: bound.real(),
  /** The background colour. */
  colorBack: bound.oneOf(color)(),
  /** The colour of the light that moves over the placeholder. */
  colorEffect: bound.oneOf(color)(),
  /** The image to show in the variant "image". */
  imagePath: bound.text(),
  /** The width and height of the variant "image", in pixels. */
  imageSize: bound.real(),
});

const SkeletonLoaderDefinition = record('SkeletonLoaderDefinition', {
  ...header,
  /** If true, the placeholder fades in and out. If false, a light moves over it. */
  fade: bound.boolean(false),
  /** A text for screen readers. */
  semanticLabel: bound.text(),
  /** "image" is a placeholder for an image. "single" is a placeholder for a text or a box. */
  variant: bound.oneOf(oneOf(['single', 'image']))('single'),
  /** The size of the placeholder, for the variant "single". */
  bodySize: bound.oneOf(smallToXlarge)('medium'),
  /** The shape of the placeholder, for the variant "image". */
  imageVariant: bound.oneOf(oneOf(['square', 'circle']))('circle'),
  styleOverrides: nested(SkeletonLoaderStyleOverrides)(),
});

const SkeletonLoaderLegacyProperties = record('SkeletonLoaderLegacyProperties', {
  height: real(20),
  width: real(200),
  curve: real(),
  round: boolean(true),
  fade: boolean(false),
  semanticLabel: text(),
});

type SkeletonBoxProps = Props<typeof SkeletonLoaderDefinition, { readonly className?: string | undefined }>;

/** A placeholder for content that is still loading. */
export function SkeletonBox(props: SkeletonBoxProps) {
  const { variant, bodySize = 'medium', imageVariant = 'circle', styleOverrides: overrides } = props;
  const style = useStyle(SkeletonLoaderStyle, overrides);
  if (variant !== 'image') {
    const width = overrides?.width ?? style[`width${sizes[bodySize]}`];
    const height = overrides?.height ?? style[`height${sizes[bodySize]}`];
    return <AnimatedBox {...props} style={style} box={{ width, height, borderRadius: 'qx-radius-1' }} />;
  }
  const imageBox = { width: style.imageSize, height: style.imageSize, borderRadius: imageRadius[imageVariant] };
  return (
    <AnimatedBox {...props} style={style} box={imageBox}>
      <Picture
        path={overrides?.imagePath ?? style.defaultImage}
        package={style.packageName}
        fill="fill"
        fallback={null}
        className={cssClass({ opacity: style.opacity })}
      />
    </AnimatedBox>
  );
}

interface AnimatedBoxProps extends Pick<SkeletonBoxProps, 'fade' | 'semanticLabel' | 'className' | 'testId'> {
  readonly style: SkeletonLoaderStyle;
  readonly box: CssDeclarations;
  readonly children?: ReactNode;
}

function AnimatedBox({ fade, semanticLabel, className = '', testId, style, box, children }: AnimatedBoxProps) {
  const boxClass = cssClass({
    ...box,
    '--back': style.colorBack,
    '--effect': style.colorEffect,
    '--band': shimmerGradient(style.stops),
  });
  return (
    <span
      {...ariaAttributes(semanticLabel, 'img')}
      className={`${css.skeleton} ${boxClass} ${className}`}
      data-testid={testId}
    >
      <span className={fade ? css.fading : css.shimmering} data-testid={partName(testId, 'skeleton_animation')} />
      {children}
    </span>
  );
}

const imageRadius = { square: 'qx-radius-1', circle: 'qx-radius-full' } as const;
const sizes = { small: 'Small', medium: 'Medium', large: 'Large', xlarge: 'Xlarge' } as const;

/**
 * Returns the gradient of the light that moves across the placeholder. It is brightest in the middle and transparent at
 * both ends.
 */
function shimmerGradient([from = 0, start = 0, middle = 0.5, end = 1, to = 1]: readonly number[]): string {
  const toPercent = (stop: number) => `${stop * 100}%`;
  return `linear-gradient(90deg, transparent ${toPercent(from)} ${toPercent(start)}, var(--effect) ${toPercent(middle)}, transparent ${toPercent(end)} ${toPercent(to)})`;
}

export const skeletonLoader = component(
  SkeletonLoaderDefinition,
  ({ key, ...properties }, self) => <SkeletonBox {...properties} testId={self.root['data-testid']} />,
  {
    older: {
      record: SkeletonLoaderLegacyProperties,
      rules: { 'styleOverrides.height': { from: 'height' }, 'styleOverrides.width': { from: 'width' } },
    },
  },
);
