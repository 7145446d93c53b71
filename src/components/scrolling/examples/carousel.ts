/*
 * Builds sample documents for the "carousel" component. Small helpers turn pictures and texts into
 * "carouselItem" nodes, which form two shared sets: `banners` with three pictures and `offers`
 * with four coloured boxes. The examples combine these sets with different settings, so a change
 * to a set shows up in several of them.
 */
import {
  column,
  type Examples,
  heading,
  node,
  note,
  openPageAction,
  type PageNode,
  row,
} from '../../../../sample-backend/nodes';

export const about =
  'Slides next to each other. Shoppers change them with a swipe or with arrows, or they change automatically.';

/** A slide with its content and the page that a tap on it opens. */
const slide = (semanticLabel: string, child: PageNode, url = '/category?id=snacks'): PageNode => ({
  type: 'carouselItem',
  parameters: { semanticLabel, action: openPageAction(url), child },
});

/**
 * The name has to match an SVG file that the sample backend serves under `/api/pictures/`.
 */
const picture = (name: string) => node('image', { path: `/api/pictures/${name}.svg`, fill: 'fill' });

/**
 * The first banner names no page and therefore opens the default of `slide`, the snacks category.
 */
const banners = [
  slide('Snacks for tonight', picture('banner_snacks')),
  slide('Cold drinks', picture('banner_cold_drinks'), '/category?id=drinks'),
  slide('Free delivery', picture('banner_delivery'), '/home'),
];

/**
 * Passes no `url` to `slide`, so a tap on each offer opens the snacks category. The title is used
 * twice: as the visible heading and as the label of the slide.
 */
const offer = (title: string, words: string, color: string) =>
  slide(
    title,
    node('container', {
      color,
      padding: '16',
      child: column([heading(title), note(words)], { mainAxisAlignment: 'center', mainAxisSize: 'max' }),
    }),
  );

const offers = [
  offer('Free delivery', 'On every order until Sunday', 'qx-color-semantic-info-background'),
  offer(
    'Two for one',
    'All lemonades of the harbour brewery, also the new ones',
    'qx-color-semantic-success-background',
  ),
  offer('Ice cream', 'Comes in a cooled box', 'qx-color-semantic-warning-background'),
  offer('Fresh bread', 'Baked at five, with you at eight', 'qx-color-semantic-neutral-background'),
];

/**
 * Spread first into the parameters, so that a key written after it would win. Only the first
 * example changes its slides automatically.
 */
const still = { haveAutoPlay: false };

/**
 * With `perPage: 2`, the three banners don't divide evenly, which shows a last page that isn't
 * full. `slice(0, 1)` keeps the single slide in an array, as `children` expects. The last example
 * puts a row and a bare picture into the carousel, without a "carouselItem" around them.
 */
export const examples: Examples = {
  'Banners that change automatically': node(
    'carousel',
    { haveAutoPlay: true, indicator: true, children: banners },
    'banners',
  ),
  'With an end, and with the dots inside': node(
    'carousel',
    { ...still, haveInfiniteScroll: false, indicator: true, position: 'inFrame', theme: 'dark', children: offers },
    'offers',
  ),
  'Arrows instead of swiping': node(
    'carousel',
    { ...still, interactionType: 'tap', indicator: true, children: banners },
    'arrows',
  ),
  'Two slides on each page, with a given height': node(
    'carousel',
    { ...still, perPage: 2, haveInfiniteScroll: false, children: banners, styleOverrides: { height: 120 } },
    'pairs',
  ),
  'With a larger slide in the middle': node(
    'carousel',
    { ...still, enlargeCenterPage: true, hasShadow: false, children: offers },
    'enlarged',
  ),
  'A single slide': node('carousel', { ...still, children: banners.slice(0, 1) }, 'single'),
  'With other components as slides': node(
    'carousel',
    {
      ...still,
      aspectRatio: 4,
      children: [row([heading('Good evening')], { mainAxisAlignment: 'center' }), picture('banner_snacks')],
    },
    'plain',
  ),
};
