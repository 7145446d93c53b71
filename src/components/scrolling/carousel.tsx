import { type ReactNode, useRef } from 'react';
import { cssClass } from '../../design/cssClass';
import { lightOrDark } from '../../design/enumerations';
import { CarouselStyle } from '../../design/styles/pictures';
import { useStyle } from '../../design/ThemeScope';
import { color, elevation, type SpaceToken, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, type NodeDefinition, node } from '../../engine/nodes/node';
import type { NodeScope } from '../../engine/nodes/nodeScope';
import { ReactiveValue } from '../../engine/nodes/reactiveValue';
import type { OlderFieldRule } from '../../engine/nodes/readWithOlderForm';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { useStableNodeKeys } from '../../engine/nodes/stableNodeKeys';
import { useDrawableNodesAndReportOthers } from '../../engine/nodes/useDrawableNodes';
import { boolean, essential, integer, listOf, oneOf, real, required, text } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { PressArea } from '../buttons/UnstyledButton';
import layout from '../layout/layout.module.css';
import { PageDots } from '../navigation/PageDots';
import { useNodesInContext } from '../useNodesInContext';
import css from './carousel.module.css';
import { minEndlessPages, useCarouselPages } from './useCarouselPages';

const CarouselStyleOverrides = record('CarouselStyleOverrides', {
  unselectedIndicatorColor: bound.oneOf(color)(),
  /** The colour of the dot for the current page, with the theme "light". */
  selectedIndicatorLightColor: bound.oneOf(color)(),
  /** The colour of the dot for the current page, with the theme "dark". */
  selectedIndicatorDarkColor: bound.oneOf(color)(),
  /** The space below the dots, if `position` is "inFrame". */
  indicatorSpacing: bound.oneOf(space)(),
  /** The space between the arrows and the edges. */
  tapIconPadding: bound.oneOf(space)(),
  /** The space above and below the slides. */
  defaultItemPadding: bound.oneOf(space)(),
  /** The space on both sides of each dot. */
  indicatorBetweenPadding: bound.oneOf(space)(),
  /** The icon of the arrow to the next page. */
  tapRightIcon: bound.text(),
  /** The icon of the arrow to the previous page. */
  tapLeftIcon: bound.text(),
  /** The radius of the corners, in pixels. */
  round: bound.real(),
  /** The opacity of a slide during a tap, from 0 to 1. */
  opacityDeactive: bound.real(),
  /** In pixels. Overrides the `aspectRatio`. */
  height: bound.real(),
  /** The shadow of the slides. */
  elevation: bound.oneOf(elevation)(),
});

const CarouselDefinition = record('CarouselDefinition', {
  ...header,
  /** Whether shoppers swipe to change the page, or tap on arrows. */
  interactionType: bound.oneOf(oneOf(['swipe', 'tap']))('swipe'),
  /** Whether the dots are inside the slides or below them. */
  position: bound.oneOf(oneOf(['inFrame', 'outFrame']))('outFrame'),
  /** The colour of the dot for the current page: `selectedIndicatorLightColor` or `selectedIndicatorDarkColor`. */
  theme: bound.oneOf(lightOrDark)('light'),
  /**
   * The slides. To make a whole slide react to a tap, use a node of the type "carouselItem", whose parameters are a
   * `child`, an `action` and a `semanticLabel`.
   */
  children: bound.nodes([]),
  /** How many slides are visible at the same time, 20 at most. */
  perPage: bound.integer(1),
  /** Shows the first slide again after the last one. */
  haveInfiniteScroll: bound.boolean(true),
  /**
   * Shows the next page automatically every 4 seconds. If this property is missing, only slides of the type
   * "carouselItem" change automatically.
   */
  haveAutoPlay: bound.boolean(false),
  /** Shows the pages next to the current one in a smaller size. */
  enlargeCenterPage: bound.boolean(false),
  /** Shows a dot for each page. */
  indicator: bound.boolean(false),
  /** The width divided by the height. */
  aspectRatio: bound.real(2),
  /** Shows a shadow around each slide. */
  hasShadow: bound.boolean(true),
  /** Has no effect. */
  preloadItems: boolean(false),
  styleOverrides: nested(CarouselStyleOverrides)(),
});

const CarouselItemDefinition = record('CarouselItemDefinition', {
  ...header,
  /** The action that runs on a tap on the slide. */
  action: action(),
  /** The text for screen readers. Default: the content of the slide. */
  semanticLabel: text(),
  /** The content of the slide. */
  child: bound.node(),
});

const CarouselLegacySlide = record('CarouselLegacySlide', {
  child: required(node()),
  semanticLabel: text(),
  action: action(),
});

const CarouselLegacyProperties = record('CarouselLegacyProperties', {
  autoPlay: boolean(true),
  aspectRatio: real(2),
  enlargeCenterPage: boolean(false),
  perPage: integer(1),
  indicator: boolean(false),
  infiniteScroll: boolean(true),
  /** Slides in the older format. If one of them is invalid, the carousel is read in the current format instead. */
  children: essential(
    required(listOf(record('CarouselLegacyItem', { parameters: required(nested(CarouselLegacySlide)()) }))()),
  ),
});

/** No phone has room for more slides. */
const maxPerPage = 20;

/** Whether the document has slides in the older format. Only then do the pages change automatically by default. */
const hasOlderSlides: OlderFieldRule['when'] = ({ children }) => children !== undefined;

/** A row of slides. Shoppers swipe or tap on arrows to change the page. The pages can also change automatically. */
export const carousel = component(
  CarouselDefinition,
  (properties, self) => {
    const { children, interactionType, haveInfiniteScroll } = properties;
    const slides = useDrawableNodesAndReportOthers(useNodesInContext(children, self), readSlideContent);
    const keys = useStableNodeKeys(slides);
    const style = useStyle(CarouselStyle, properties.styleOverrides);
    const perPage = Math.min(Math.max(1, properties.perPage), maxPerPage);
    const count = Math.ceil(slides.length / perPage);
    const scroller = useRef<HTMLDivElement>(null);
    const isEndless = haveInfiniteScroll && count >= (interactionType === 'tap' ? 2 : minEndlessPages);
    const pages = useCarouselPages(scroller, { count, isEndless, isAutoPlaying: properties.haveAutoPlay });
    if (count === 0) return <div {...self.root} />;

    const nameAfter = (turn: number) => {
      const page = pages.shown + turn;
      const nextPage = isEndless ? (page + count) % count : Math.min(Math.max(page, 0), count - 1);
      return `${nextPage + 1} / ${count}`;
    };
    const isInFrame = properties.position === 'inFrame';
    const dots = properties.indicator && count > 1 && (
      <PageDots
        {...dotColors(properties, style)}
        current={pages.shown}
        count={count}
        className={isInFrame ? `${css.inside} ${cssClass({ bottom: style.indicatorSpacing })}` : ''}
        testId={self.partName('indicator_list')}
      />
    );
    return (
      <div {...self.root} className={css.carousel}>
        <div className={`${css.frame} ${sizeClass(properties, pageWidthShare(slides.length, perPage))}`}>
          <div
            ref={scroller}
            className={css.scroller}
            data-endless={isEndless || undefined}
            data-still={interactionType === 'tap' || undefined}
            data-enlarging={properties.enlargeCenterPage || undefined}
            {...pages.handlers}
          >
            {Array.from({ length: count }, (_, page) => (
              <div
                key={keys[page * perPage]}
                className={css.page}
                data-away={page !== pages.shown || undefined}
                style={{ insetInlineStart: `calc(${pages.positionOf(page) - page} * var(--page))` }}
              >
                <SlidesOfPage {...{ page, perPage, slides, keys, properties, style, self }} />
              </div>
            ))}
          </div>
          {isInFrame && dots}
          {interactionType === 'tap' && count > 1 && (
            <Arrows style={style} self={self} turn={pages.turn} nameAfter={nameAfter} />
          )}
        </div>
        {!isInFrame && dots}
      </div>
    );
  },
  {
    older: {
      record: CarouselLegacyProperties,
      rules: {
        haveInfiniteScroll: { from: 'infiniteScroll', when: hasOlderSlides },
        haveAutoPlay: { from: 'autoPlay', when: hasOlderSlides },
      },
    },
    padding: 'no',
  },
);

type CarouselProperties = Resolved<RecordOf<typeof CarouselDefinition>>;

/**
 * Returns the width of a page as a fraction of the carousel's width. The remaining width shows a part of the
 * neighbouring pages.
 */
function pageWidthShare(slideCount: number, perPage: number): number {
  if (slideCount === 1) return 0.97;
  return perPage === slideCount ? 1 : 0.9;
}

/**
 * Returns the class that sets the width of the carousel's pages and the minimum height of its slides. A slide with
 * large text can be higher.
 */
function sizeClass({ aspectRatio, styleOverrides }: CarouselProperties, widthShare: number): string {
  const ratio = aspectRatio > 0 ? aspectRatio : Number(CarouselDefinition.defaults.aspectRatio);
  if (styleOverrides?.height !== undefined) return fixedHeightClass(styleOverrides.height, ratio, widthShare);
  // The slides are as wide as the carousel, unless they would then be too high for the screen.
  const width = `min(100%, ${ratio} * var(--max-slide-height))`;
  return cssClass({
    '--page': `calc(${widthShare} * ${width})`,
    '--height': `calc(${width} / ${ratio})`,
    '--picture-ratio': String(ratio),
  });
}

function fixedHeightClass(height: number, defaultRatio: number, widthShare: number): string {
  return cssClass({
    '--page': `${widthShare * 100}%`,
    '--height': `${Math.max(0, height)}px`,
    // The `height` is meant for a slide that is 600 pixels wide. Pictures keep the resulting aspect ratio on all
    // screens.
    '--picture-ratio': String(height > 0 ? 600 / height : defaultRatio),
  });
}

function slideClass({ hasShadow }: CarouselProperties, style: CarouselStyle): string {
  return cssClass({
    marginBlock: style.defaultItemPadding,
    borderRadius: style.round,
    boxShadow: hasShadow ? style.elevation : undefined,
    '--touched': String(style.opacityDeactive),
  });
}

function dotColors({ theme }: CarouselProperties, style: CarouselStyle) {
  const selected = theme === 'dark' ? 'selectedIndicatorDarkColor' : 'selectedIndicatorLightColor';
  return {
    color: style.unselectedIndicatorColor,
    selectedColor: style[selected],
    padding: style.indicatorBetweenPadding,
  };
}

type SlideMargins = readonly [before: SpaceToken, after: SpaceToken];

/**
 * Returns the space before and after a slide. Slides on the same page are 16 pixels apart. The comments in this
 * function draw each case: "A" is a slide, "-" is 8 pixels of space, and "|" is the border between two pages.
 */
function slideMargins(index: number, count: number, perPage: number, isEndless: boolean): SlideMargins {
  const [none, half, full] = ['qx-space-0', 'qx-space-2', 'qx-space-4'] as const;
  // If each slide of an endless carousel has its own page, there is half a gap on both sides of the slide: -A-|-B-|-C-
  if (isEndless && perPage === 1) return [half, half];
  // If all slides fit on one page, this page is as wide as the carousel. So the outer slides need space at the edges:
  // --A--B--C--
  if (perPage === count) return [index === 0 ? full : half, index === count - 1 ? full : half];
  // If there are several pages, each page is narrower than the carousel. So the first page needs no space before it,
  // and the last page needs none after it: A--B--|-C--D-|--E--F
  const page = Math.floor(index / perPage);
  const lastPage = Math.ceil(count / perPage) - 1;
  if (page === 0) return [none, full];
  if (page === lastPage) return [full, none];
  return [half, half];
}

interface SlidesOfPageProps {
  readonly page: number;
  readonly perPage: number;
  /** All slides of the carousel, not only those on this page. */
  readonly slides: readonly NodeDefinition[];
  readonly keys: readonly string[];
  readonly properties: CarouselProperties;
  readonly style: CarouselStyle;
  readonly self: Self;
}

function SlidesOfPage({ page, perPage, slides, keys, properties, style, self }: SlidesOfPageProps): ReactNode {
  const boxClass = slideClass(properties, style);
  return Array.from({ length: perPage }, (_, position) => {
    const index = page * perPage + position;
    const margins = slideMargins(index, slides.length, perPage, properties.haveInfiniteScroll);
    const key = keys[index] ?? `empty ${position}`;
    return <Slot key={key} slide={slides[index]} index={index} margins={margins} boxClass={boxClass} self={self} />;
  });
}

interface SlotProps {
  /** Undefined for an empty place on the last page, if the slides don't fill that page. */
  readonly slide: NodeDefinition | undefined;
  readonly index: number;
  readonly margins: SlideMargins;
  readonly boxClass: string;
  readonly self: Self;
}

/** The place of a slide on its page. */
function Slot({ slide, index, margins: [before, after], boxClass, self }: SlotProps): ReactNode {
  const marginClass = cssClass({ paddingInlineStart: before, paddingInlineEnd: after });
  return (
    <div className={`${css.slot} ${marginClass}`} data-testid={self.partName(`item_${index}`)}>
      {slide && (
        <div className={`${css.box} ${boxClass}`} data-testid={self.partName(`carousel_item_${index}`)}>
          <Slide node={slide} />
        </div>
      )}
    </div>
  );
}

/**
 * Draws a slide. If the node has a `child`, like a "carouselItem", the child is the content of the slide. Otherwise,
 * the node itself is the content.
 */
function Slide({ node }: { readonly node: NodeDefinition }): ReactNode {
  if (!isSlideItself(node, useNodeScope())) return <NodeView node={node} as={carouselItem} />;
  return (
    <div className={`${layout.box} ${css.slide}`}>
      <NodeView node={node} />
    </div>
  );
}

function isSlideItself({ type = '', parameters }: NodeDefinition, { components }: NodeScope): boolean {
  return parameters.child === undefined && components.has(type);
}

function readSlideContent(slide: NodeDefinition, scope: NodeScope): NodeDefinition | undefined {
  if (isSlideItself(slide, scope)) return slide;
  const { child } = CarouselItemDefinition.read(slide.parameters, () => {});
  if (!child) throw new Error('The slide has no "child". Add a node.');
  return child instanceof ReactiveValue ? undefined : child;
}

const carouselItem = component(
  CarouselItemDefinition,
  ({ action, semanticLabel, child }, self) => (
    <PressArea
      className={`${layout.box} ${css.slide}`}
      onPress={action}
      label={semanticLabel}
      testId={self.root['data-testid']}
    >
      {child && <NodeView node={child} />}
    </PressArea>
  ),
  { padding: 'no' },
);

interface ArrowsProps {
  readonly style: CarouselStyle;
  readonly self: Self;
  readonly turn: (by: number) => void;
  /** Returns the name of the page to which an arrow leads, such as "2 / 5", for screen readers. */
  readonly nameAfter: (turn: number) => string;
}

function Arrows({ style, self, turn, nameAfter }: ArrowsProps): ReactNode {
  const arrow = (icon: string, by: number, name: string) => (
    <IconButton icon={{ name: icon }} label={nameAfter(by)} onTap={() => turn(by)} testId={self.partName(name)} />
  );
  return (
    <div className={`${css.arrows} ${cssClass({ paddingInline: style.tapIconPadding })}`}>
      {arrow(style.tapLeftIcon, -1, 'previous_button')}
      {arrow(style.tapRightIcon, 1, 'next_button')}
    </div>
  );
}
