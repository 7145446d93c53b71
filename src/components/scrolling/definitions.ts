/*
 * Declares the shape of the parameters that scrolling and expandable components read from a
 * document. Most records spread `header` first and then add their own fields. The last call of a
 * field takes the default, and `required` marks fields that a document can't leave out. Records
 * for style overrides are plugged into their component's record through `nested`. The records
 * named "LegacyProperties" describe older, flatter documents and have no `header`.
 */
import {
  alignment,
  alignmentDirectional,
  axis,
  crossAxisAlignment,
  expandableState,
  iconFontFamily,
  scrollBehavior,
  scrollPhysics,
} from '../../design/enumerations';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, plain } from '../../engine/nodes/fields';
import { header, node, nodes } from '../../engine/nodes/node';
import { integer, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { BoxShadowOverrides } from '../cards/definitions';

/**
 * With `itemCount` 2 and three children, the third child isn't shown. `itemCount`, `physics` and
 * the two paddings have no default, so a missing value can be told apart from 0.
 */
export const ListViewDefinition = record('ListViewDefinition', {
  ...header,
  children: required(bound.nodes()),
  /** No more children than this are shown. */
  itemCount: integer(),
  physics: plain(scrollPhysics)(),
  topPadding: real(),
  horizontalPadding: real(),
  /** Each row in the middle. */
  center: truth(false),
  /** No higher than its rows, whatever height its place has. */
  shrink: truth(false),
  scrollDirection: plain(axis)('vertical'),
  /** The scroll bar stays. */
  isAlwaysShown: truth(false),
  /** A finger can drag the scroll bar. */
  interactive: truth(false),
});

/**
 * Only `title` is required. `children` falls back to an empty list, so a tile with nothing to
 * unfold is still a valid document. Colours and paddings are names from the design tokens, not raw
 * values.
 */
export const ExpansionTileDefinition = record('ExpansionTileDefinition', {
  ...header,
  title: required(bound.node()),
  leading: bound.node(),
  subtitle: bound.node(),
  children: bound.nodes([]),
  backgroundColor: bound.oneOf(color)(),
  collapsedBackgroundColor: bound.oneOf(color)(),
  trailing: bound.node(),
  initiallyExpanded: bound.truth(false),
  maintainState: bound.truth(false),
  tilePadding: bound.oneOf(space)(),
  expandedAlignment: bound.oneOf(alignment)('center'),
  expandedCrossAxisAlignment: bound.oneOf(crossAxisAlignment)('center'),
  childrenPadding: bound.oneOf(space)(),
  iconColor: bound.oneOf(color)(),
  collapsedIconColor: bound.oneOf(color)(),
  textColor: bound.oneOf(color)(),
  collapsedTextColor: bound.oneOf(color)(),
});

/**
 * Has to stand above `RefreshIndicatorDefinition`: the records are constants that are built while
 * the module loads, so using one before its declaration throws. The same holds for the other
 * records passed to `nested`.
 */
export const RefreshIndicatorStyleOverrides = record('RefreshIndicatorStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
});

export const RefreshIndicatorDefinition = record('RefreshIndicatorDefinition', {
  ...header,
  onRefresh: required(action()),
  child: required(bound.node()),
  styleOverrides: nested(RefreshIndicatorStyleOverrides)(),
});

/**
 * `onRefresh` is optional here, while `RefreshIndicatorDefinition` requires it. Both distances
 * default to 64, but they are separate fields: a trigger of 100 with an extent of 40 is a valid
 * pair.
 */
export const SliverRefreshIndicatorDefinition = record('SliverRefreshIndicatorDefinition', {
  ...header,
  /** Shows in the gap above what is pulled down. */
  child: required(bound.node()),
  onRefresh: action(),
  /** So far down, letting go refreshes. */
  refreshTriggerPullDistance: bound.real(64),
  /** So high the gap stays meanwhile. */
  refreshIndicatorExtent: bound.real(64),
  /** Only then `onRefresh` runs. */
  delayMs: bound.milliseconds(1000),
});

/**
 * A document may name only the `child`, because `behavior` then falls back to "noGlow".
 */
export const ScrollConfigurationDefinition = record('ScrollConfigurationDefinition', {
  ...header,
  behavior: bound.oneOf(scrollBehavior)('noGlow'),
  child: required(bound.node()),
});

export const CustomScrollViewDefinition = record('CustomScrollViewDefinition', {
  ...header,
  children: required(bound.nodes()),
  /** No higher than its content, whatever height its place has. */
  shrink: truth(false),
  semanticLabel: text(),
  physics: plain(scrollPhysics)(),
});

/**
 * `extendList` is on unless a document turns it off, unlike the other switches for lists, which
 * start as false. A short list between other nodes therefore has to say `extendList: false`.
 */
export const SliverListDefinition = record('SliverListDefinition', {
  ...header,
  children: required(bound.nodes()),
  topPadding: real(),
  horizontalPadding: real(),
  /** Leaves room below, so that a thumb reaches the last rows. */
  extendList: truth(true),
});

/**
 * The spaces between cells are numbers, while the outer paddings in `GridViewDefinition` are names
 * of space tokens.
 */
export const GridViewStyleOverrides = record('GridViewStyleOverrides', {
  crossAxisSpacing: bound.real(),
  mainAxisSpacing: bound.real(),
  physics: bound.oneOf(scrollPhysics)(),
});

/**
 * The key for the overrides is `stylesOverrides` here, but `styleOverrides` in the other records.
 * `isShrinked` has no default, so a missing value stays distinct from false. Without
 * `crossAxisCount` a grid has 2 columns.
 */
export const GridViewDefinition = record('GridViewDefinition', {
  ...header,
  children: required(bound.nodes()),
  crossAxisCount: bound.integer(2),
  topPadding: bound.oneOf(space)(),
  bottomPadding: bound.oneOf(space)(),
  horizontalPadding: bound.oneOf(space)(),
  isAlwaysShown: bound.truth(false),
  isInteractive: bound.truth(false),
  isShrinked: bound.truth(),
  /** The nodes of a row are equally high. Without it they are tiles in square cells. */
  fit: bound.truth(true),
  stylesOverrides: nested(GridViewStyleOverrides)(),
});

/**
 * An item without parameters takes one column. In a grid with 3 columns, items with counts 1 and 2
 * fill one row, and an item with count 3 fills the next. `fit` defaults to false here, but to true
 * for the grid itself.
 */
export const GridItemDefinition = record('GridItemDefinition', {
  ...header,
  /** How many columns it takes, in a grid without "fit". */
  crossAxisCellCount: bound.integer(1),
  /** As high as its content, and not as a cell. */
  fit: bound.truth(false),
  child: required(bound.node()),
});

/**
 * `boxShadow` reuses the record of the cards, so a change to `BoxShadowOverrides` also changes
 * what is accepted here.
 */
export const ExpandableSectionsStyleOverrides = record('ExpandableSectionsStyleOverrides', {
  iconColor: bound.oneOf(color)(),
  iconHeader: bound.text(),
  boxShadow: nested(BoxShadowOverrides)(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
});

/**
 * Without `state` the section starts as "collapsed". The other states used in documents, such as
 * "expandedWithDivider", have to be names from `expandableState`.
 */
export const ExpandableSectionsDefinition = record('ExpandableSectionsDefinition', {
  ...header,
  content: required(bound.node()),
  title: required(bound.text()),
  semanticLabel: bound.text(),
  state: bound.oneOf(expandableState)('collapsed'),
  onHeaderTap: action(),
  durationAnimation: bound.integer(300),
  styleOverrides: nested(ExpandableSectionsStyleOverrides)(),
});

/**
 * Neither padding has a default, whereas `indicatorBottomPadding` in `PageViewLegacyProperties`
 * falls back to 16.
 */
export const PageViewStyleOverrides = record('PageViewStyleOverrides', {
  indicatorBottomPadding: bound.real(),
  indicatorTopPadding: bound.real(),
});

export const PageViewDefinition = record('PageViewDefinition', {
  ...header,
  children: required(bound.nodes()),
  indicator: bound.truth(false),
  scrollDirection: bound.oneOf(axis)('horizontal'),
  reverse: bound.truth(false),
  pageSnapping: bound.truth(true),
  /** Without effect. */
  allowInplicitScrolling: bound.truth(false),
  styleOverrides: nested(PageViewStyleOverrides)(),
});

/**
 * `children` takes ordinary nodes, so this record doesn't describe the parameters of a layer.
 * `SliverStackLinkedScrollSection` does that.
 */
export const SliverStackLinkedScrollDefinition = record('SliverStackLinkedScrollDefinition', {
  ...header,
  /** Layers. Their parameters are "children", "shrinkWrap" for one that stays, and a padding for each side. */
  children: required(bound.nodes()),
  alignment: bound.oneOf(alignmentDirectional)('topStart'),
});

/**
 * Describes one layer. Each padding is a number with the default 0, so a layer that names only
 * `paddingTop: 120` has no space at its other sides.
 */
export const SliverStackLinkedScrollSection = record('SliverStackLinkedScrollSection', {
  ...header,
  children: required(bound.nodes()),
  shrinkWrap: truth(false),
  paddingTop: real(0),
  paddingBottom: real(0),
  paddingRight: real(0),
  paddingLeft: real(0),
});

/**
 * `slivers` stands for the later `children`, and `shrinkWrap` for `shrink`. `shrinkWrap` has no
 * default, so that a document without it doesn't look like one that says false.
 */
export const CustomScrollViewLegacyProperties = record('CustomScrollViewLegacyProperties', {
  slivers: nodes(),
  shrinkWrap: truth(),
  semanticLabel: text(),
});

/**
 * Here the paddings are numbers, and the two spacings stand beside the other fields instead of in
 * `stylesOverrides`. Some names differ too: `shrink` and `interactive` correspond to `isShrinked`
 * and `isInteractive`. `itemCount` has no counterpart in `GridViewDefinition`.
 */
export const GridViewLegacyProperties = record('GridViewLegacyProperties', {
  children: required(nodes()),
  itemCount: real(),
  physics: text(),
  crossAxisCount: integer(),
  topPadding: real(),
  bottomPadding: real(),
  horizontalPadding: real(),
  crossAxisSpacing: real(),
  mainAxisSpacing: real(),
  shrink: truth(false),
  isAlwaysShown: truth(false),
  interactive: truth(false),
});

/**
 * `indicatorDiameter` and `contentBottomPadding` have no counterpart in `PageViewDefinition`.
 * `scrollDirection` is text here, not a choice from `axis`.
 */
export const PageViewLegacyProperties = record('PageViewLegacyProperties', {
  children: required(nodes()),
  indicator: truth(false),
  scrollDirection: text('horizontal'),
  reverse: truth(false),
  pageSnapping: truth(true),
  allowInplicitScrolling: truth(false),
  indicatorBottomPadding: real(16),
  indicatorDiameter: real(10),
  contentBottomPadding: real(16),
});

/**
 * Has the same field names as `ExpansionTileDefinition`, but colours, paddings and alignments are
 * text, and the alignments have no default. A new field in one record may need its twin in the
 * other.
 */
export const ExpansionTileLegacyProperties = record('ExpansionTileLegacyProperties', {
  title: required(node()),
  leading: node(),
  subtitle: node(),
  children: nodes([]),
  backgroundColor: text(),
  collapsedBackgroundColor: text(),
  trailing: node(),
  initiallyExpanded: truth(false),
  maintainState: truth(false),
  tilePadding: text(),
  expandedAlignment: text(),
  expandedCrossAxisAlignment: text(),
  childrenPadding: text(),
  iconColor: text(),
  collapsedIconColor: text(),
  textColor: text(),
  collapsedTextColor: text(),
});
