/*
 * Declares the records for the properties of navigation components: their fields, which of them
 * are required, and their defaults. Most components have a pair of records, one for style
 * overrides and one for the node itself, which nests the first. These constants are evaluated from
 * top to bottom while the module loads, so a nested record has to stand above the record that uses
 * it. The two records for legacy properties describe the older form of a document, with its own
 * keys and defaults.
 */
import {
  alignment,
  boxShape,
  brandSize,
  brandVariant,
  collapseMode,
  iconFontFamily,
  onOff,
  size,
  topNavigationSelectorPosition,
  topNavigationSliverType,
} from '../../design/enumerations';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, plain } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { anything, listOf, oneOf, present, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { IconDefinition } from '../pictures/definitions';

/**
 * `stretchModes` is a list of plain texts, so the record itself doesn't limit it to the three
 * words below. With the default scale of 1.5, a title that is 20 pixels high after collapsing
 * starts at 30.
 */
export const FlexibleSpaceBarDefinition = record('FlexibleSpaceBarDefinition', {
  ...header,
  centerTitle: bound.truth(),
  title: bound.node(),
  background: bound.node(),
  /** Whether the picture goes with the page, more slowly, or stays. */
  collapseMode: bound.oneOf(collapseMode)('parallax'),
  /** What happens when the page is pulled down: "zoomBackground", "blurBackground", "fadeTitle". */
  stretchModes: listOf(text)(['zoomBackground']),
  expandedTitleScale: bound.real(1.5),
});

/**
 * No field has a default, so an absent one can be told from a chosen one and the theme's value can
 * take its place. An icon is given by two fields, its name and its font family, which belong
 * together.
 */
export const SliverTopNavigationStyleOverrides = record('SliverTopNavigationStyleOverrides', {
  topNavigationPadding: bound.oneOf(space)(),
  brandSize: bound.oneOf(brandSize)(),
  brandVariant: bound.oneOf(brandVariant)(),
  elevation: bound.real(),
  selectorIcon: bound.text(),
  backButtonIcon: bound.text(),
  backgroundColor: bound.oneOf(color)(),
  backButtonIconColor: bound.oneOf(color)(),
  titleColor: bound.oneOf(color)(),
  selectorIconFontFamily: bound.oneOf(iconFontFamily)(),
  backButtonIconFontFamily: bound.oneOf(iconFontFamily)(),
  hasElevation: bound.truth(),
});

/**
 * `title` takes anything, since a bar can show a text or a whole node, such as a search field.
 * `expandedHeight` and `selectorItems` have no default, so a component must expect them to be
 * undefined. `pinned` and `forceElevated` are true unless the document says otherwise, which
 * differs from the older properties further down.
 */
export const SliverTopNavigationDefinition = record('SliverTopNavigationDefinition', {
  ...header,
  title: present(anything()),
  actions: bound.nodes(),
  flexibleSpace: bound.node(),
  bottom: bound.node(),
  semanticBack: bound.text(),
  expandedHeight: real(),
  collapsedHeight: bound.real(),
  /** What is left of it stays at the top. */
  pinned: bound.truth(true),
  /** It comes back as soon as the shopper scrolls up. */
  floating: bound.truth(false),
  /** When it floats it comes back whole, or not at all. */
  snap: bound.truth(false),
  /** It casts a shadow, also where nothing has gone below it. */
  forceElevated: bound.truth(true),
  /** It grows when the page is pulled down. */
  stretch: bound.truth(false),
  hideLogo: bound.truth(false),
  logoAction: action(),
  selectorAction: action(),
  selectorItems: listOf(anything)(),
  selectorContentOverride: bound.node(),
  selectorHeader: bound.node(),
  willPopAfterSelect: bound.truth(true),
  styleOverrides: nested(SliverTopNavigationStyleOverrides)(),
  bottomPreferedSize: bound.real(56),
  alignment: bound.oneOf(alignment)(),
  selectorPosition: bound.oneOf(topNavigationSelectorPosition)('title'),
  /** The line that opens the choice where `selectorPosition` is "bottom". */
  bottomSelectorText: bound.text(),
  toolbarHeight: bound.real(56),
});

/**
 * The heights are style overrides here, whereas `SliverTopNavigationDefinition` has them on the
 * node itself.
 */
export const TopNavigationBackgroundSliverStyleOverrides = record('TopNavigationBackgroundSliverStyleOverrides', {
  topNavigationBackgroundColor: plain(color)(),
  titleColor: plain(color)(),
  backButtonIconColor: plain(color)(),
  expandedHeight: real(),
  collapsedHeight: real(),
  hasElevation: truth(),
});

/**
 * `selectorItems` defaults to an empty list and `styleOverrides` to the defaults of its record, so
 * a component can read both without checking for undefined first. The other optional nodes have no
 * such default.
 */
export const TopNavigationBackgroundSliverDefinition = record('TopNavigationBackgroundSliverDefinition', {
  ...header,
  title: required(bound.text()),
  selectorText: bound.text(),
  image: bound.text(),
  hideLogo: bound.truth(false),
  topNavigationType: bound.oneOf(topNavigationSliverType)('background'),
  children: required(bound.nodes()),
  selectorItems: bound.nodes([]),
  selectorContentOverride: bound.node(),
  selectorHeader: bound.node(),
  willPopAfterSelect: bound.truth(true),
  selectorAction: action(),
  /** How much further down the content begins; over a picture, how much further up. */
  overlapOffset: bound.real(0),
  styleOverrides: nested(TopNavigationBackgroundSliverStyleOverrides)(
    TopNavigationBackgroundSliverStyleOverrides.defaults,
  ),
});

/**
 * The three values replace those of `IndicatorStyle` one by one; setting only `shape` leaves the
 * diameter and the duration to the theme.
 */
export const IndicatorStyleOverrides = record('IndicatorStyleOverrides', {
  diameter: bound.real(),
  shape: bound.oneOf(boxShape)(),
  animationDuration: bound.integer(),
});

/**
 * `size` selects one of the theme's diameters and has an effect only as long as
 * `styleOverrides.diameter` is absent.
 */
export const IndicatorDefinition = record('IndicatorDefinition', {
  ...header,
  color: bound.oneOf(color)('qx-color-neutral-40'),
  semanticLabel: bound.text(),
  size: bound.oneOf(size)('large'),
  styleOverrides: nested(IndicatorStyleOverrides)(),
});

/**
 * This `spacer` is a number, unlike the `spacer` of the tabs themselves, which is one of four
 * words.
 */
export const TabsStyleOverrides = record('TabsStyleOverrides', {
  spacer: bound.real(),
  indicatorColor: bound.oneOf(color)(),
  backgroundTabColor: bound.oneOf(color)(),
});

/**
 * Titles and contents are two separate lists, and the record doesn't compare their lengths. Code
 * that pairs them by position has to reckon with one ending before the other.
 */
export const TabsDefinition = record('TabsDefinition', {
  ...header,
  semanticLabel: bound.text(),
  spacer: bound.oneOf(oneOf(['none', 'small', 'medium', 'large']))('none'),
  titles: required(listOf(text)()),
  horizontalScroll: bound.oneOf(onOff)('off'),
  contents: required(bound.nodes()),
  styleOverrides: nested(TabsStyleOverrides)(),
});

/**
 * The four `fontColor` fields belong to the four values of `state` in `PaginationDefinition`, so a
 * new state needs a colour here too.
 */
export const PaginationStyleOverrides = record('PaginationStyleOverrides', {
  fontFamily: bound.text(),
  fontColorDefault: bound.oneOf(color)(),
  fontColorDisabled: bound.oneOf(color)(),
  fontColorFocus: bound.oneOf(color)(),
  fontColorFilled: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  iconColorDisabled: bound.oneOf(color)(),
  borderColorButton: bound.oneOf(color)(),
  borderColorIndicator: bound.oneOf(color)(),
  borderColorIndicatorFilledFocus: bound.oneOf(color)(),
  leftIcon: bound.text(),
  rightIcon: bound.text(),
  iconFontFamilyLeft: bound.oneOf(iconFontFamily)(),
  iconFontFamilyRight: bound.oneOf(iconFontFamily)(),
});

/**
 * `preposition` is required and has no default, while `size` falls back to a single page.
 * `onChanged` may be absent, in which case a change of the page has no action to run.
 */
export const PaginationDefinition = record('PaginationDefinition', {
  ...header,
  size: bound.integer(1),
  semanticLabel: bound.text(),
  semanticMinus: bound.text(),
  semanticPlus: bound.text(),
  preposition: required(bound.text()),
  state: bound.oneOf(oneOf(['defaults', 'disabled', 'focus', 'filled']))('defaults'),
  onChanged: action(),
  styleOverrides: nested(PaginationStyleOverrides)(),
});

/**
 * `indicatorList` passes absent values on as undefined, which leaves the choice to `PageDots`.
 */
export const IndicatorListStyleOverrides = record('IndicatorListStyleOverrides', {
  indicatorBetweenPadding: bound.oneOf(space)(),
  indicatorSpacing: bound.oneOf(space)(),
  unselectedIndicatorColor: bound.oneOf(color)(),
  selectedIndicatorColor: bound.oneOf(color)(),
});

/**
 * `current` counts from 0, since the label shows `current + 1`. For 5 pages it runs from 0 to 4, a
 * range that the record doesn't check against `itemCount`.
 */
export const IndicatorListDefinition = record('IndicatorListDefinition', {
  ...header,
  current: required(bound.integer()),
  itemCount: required(bound.integer()),
  styleOverrides: nested(IndicatorListStyleOverrides)(),
});

/**
 * `backIcon` nests a complete icon record, whereas the top bar's overrides name an icon by a text.
 */
export const SideNavStyleOverrides = record('SideNavStyleOverrides', {
  footerSize: bound.integer(),
  backIcon: nested(IconDefinition)(),
  backIconFontFamily: bound.oneOf(iconFontFamily)(),
  itemColorNotSelected: bound.oneOf(color)(),
  itemColorSelected: bound.oneOf(color)(),
});

/**
 * `selectedIndex` has no default, so the document has to say which item is selected. Only
 * `footer`, the label, the action and the overrides can be left out.
 */
export const SideNavDefinition = record('SideNavDefinition', {
  ...header,
  semanticLabel: bound.text(),
  selectedIndex: required(bound.integer()),
  body: required(bound.nodes()),
  footer: bound.nodes(),
  onChanged: action(),
  styleOverrides: nested(SideNavStyleOverrides)(),
});

/**
 * The defaults differ from those of the current definition: `pinned` and `forceElevated` are false
 * here and true there. A conversion therefore has to carry over these values even where an older
 * document leaves them out, or its header would begin to stay at the top. `expandedHeight` is
 * required here but optional there, and a single `action` node stands in place of the list
 * `actions`.
 */
export const SliverTopNavigationLegacyProperties = record('SliverTopNavigationLegacyProperties', {
  title: present(anything()),
  color: text(),
  backgroundColor: text(),
  action: node(),
  flexibleSpace: node(),
  bottom: node(),
  semanticBack: text(),
  expandedHeight: required(real()),
  collapsedHeight: real(),
  pinned: truth(false),
  floating: truth(false),
  snap: truth(false),
  forceElevated: truth(false),
  stretch: truth(false),
});

/**
 * The colours use `plain` and the other fields the bare kinds, not `bound` as in
 * `SideNavStyleOverrides`. Both records have colours for selected and unselected items.
 */
export const SideNavItemStyleOverrides = record('SideNavItemStyleOverrides', {
  iconColor: plain(color)(),
  fontSize: real(),
  fontFamily: text(),
  fontColor: plain(color)(),
  itemColorSelected: plain(color)(),
  itemColorNotSelected: plain(color)(),
  iconColorSelected: plain(color)(),
  iconColorNotSelected: plain(color)(),
});

/**
 * An item needs both a title and an icon; an icon without its own required fields would not
 * satisfy the nested record either.
 */
export const SideNavItemDefinition = record('SideNavItemDefinition', {
  ...header,
  semanticLabel: text(),
  title: required(text()),
  icon: required(nested(IconDefinition)()),
  styleOverrides: nested(SideNavItemStyleOverrides)(),
});

/**
 * The colour is a name from the older palette, which `indicator` converts with `older.color`. The
 * default of 8 for `diameter` appears again in that component's rule, so the two have to change
 * together.
 */
export const IndicatorLegacyProperties = record('IndicatorLegacyProperties', {
  diameter: real(8),
  color: text('gray_400'),
  semanticLabel: text(),
});
