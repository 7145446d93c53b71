import {
  alignment,
  brandSize,
  brandVariant,
  iconButtonSize,
  iconButtonVariant,
  iconFontFamily,
} from '../../design/enumerations';
import { color, space } from '../../design/tokens';
import { ActionDefinition, action } from '../../engine/actions/records';
import { asText, bound, plain } from '../../engine/nodes/fields';
import { header, type NodeDefinition, node, nodes } from '../../engine/nodes/node';
import type { Settled } from '../../engine/nodes/settle';
import { anything, isMap, listOf, present, real, spelled, text, truth } from '../../records/kinds';
import { nested, type Of, prepared, record } from '../../records/record';
import { CounterStyleOverrides } from '../data/Counter';
import { IconDefinition, LegacyIconProperties } from '../pictures/definitions';

export const TopNavigationStyleOverrides = record('TopNavigationStyleOverrides', {
  topNavigationPadding: plain(space)(),
  brandSize: plain(brandSize)(),
  brandVariant: plain(brandVariant)(),
  selectorIcon: text(),
  backButtonIcon: text(),
  backgroundColor: plain(color)(),
  backButtonIconColor: plain(color)(),
  titleColor: plain(color)(),
  selectorIconFontFamily: plain(iconFontFamily)(),
  backButtonIconFontFamily: plain(iconFontFamily)(),
  hasElevation: truth(),
});

export const TopNavigationDefinition = record('TopNavigationDefinition', {
  ...header,
  title: present(anything()),
  actions: nodes([]),
  flexibleSpace: node(),
  bottom: node(),
  semanticBack: text(),
  expandedHeight: real(),
  hideLogo: truth(false),
  logoAction: action(),
  selectorAction: action(),
  selectorItems: listOf(anything)(),
  selectorHeader: node(),
  willPopAfterSelect: truth(true),
  styleOverrides: nested(TopNavigationStyleOverrides)(),
  alignment: plain(alignment)(),
});

/** What all top bars have in common, those that collapse too. */
export type Bar = Omit<
  Settled<Of<typeof TopNavigationDefinition>>,
  'bottom' | 'flexibleSpace' | 'expandedHeight' | keyof typeof header
> & {
  /** Shows in the tray of the selector in place of its header and items. */
  readonly selectorContentOverride?: NodeDefinition | undefined;
};

export const TopNavigationActionStyleOverrides = record('TopNavigationActionStyleOverrides', {
  size: bound.oneOf(iconButtonSize)(),
  iconButtonVariant: bound.oneOf(iconButtonVariant)(),
  actionSpacing: bound.oneOf(space)(),
  iconColor: bound.oneOf(color)(),
  iconColorBeingPressed: bound.oneOf(color)(),
  iconColorNotBeingPressed: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  backgroundColorBeingPressed: bound.oneOf(color)(),
  backgroundColorNotBeingPressed: bound.oneOf(color)(),
});

export const TopNavigationActionDefinition = record('TopNavigationActionDefinition', {
  ...header,
  icon: nested(IconDefinition)(),
  onPressed: action(),
  semanticLabel: bound.text(),
  styleOverrides: nested(TopNavigationActionStyleOverrides)(),
});

const NavBottomBar = record('NavBottomBarDefinition', {
  ...header,
  selectedIndex: bound.integer(0),
  /** One for each child. Where it gives no "index" among its parameters, that is its place, from 0. */
  actions: listOf(ActionDefinition)([]),
  /** "semanticLabel", "icon", "counter" and "styleOverrides" of each tab stand in its parameters. */
  children: bound.nodes([]),
});

export const NavBottomBarDefinition = prepared(NavBottomBar, (bar) =>
  Array.isArray(bar.actions) ? { ...bar, actions: bar.actions.map(withPlace) } : bar,
);

function withPlace(action: unknown, place: number): unknown {
  if (!isMap(action)) return action;
  return { ...action, parameters: { index: String(place), ...(isMap(action.parameters) && action.parameters) } };
}

const NavBottomBarItem = record('NavBottomBarItemDefinition', {
  ...header,
  semanticLabel: bound.text(),
  icon: nested(IconDefinition)(),
  counter: bound.integer(),
  styleOverrides: spelled(
    nested(CounterStyleOverrides)(CounterStyleOverrides.defaults),
    'styleOverrides',
    'counterStyleOverrides',
  ),
});

/** An item of the bottom bar, read from its node's parameters. Older ones have a "title" for a label. */
export const NavBottomBarItemDefinition = prepared(NavBottomBarItem, ({ title, ...item }) => ({
  semanticLabel: title,
  ...item,
}));

export const TopNavigationLegacyProperties = record('TopNavigationLegacyProperties', {
  title: present(anything()),
  color: text(),
  backgroundColor: text(),
  action: node(),
  bottom: node(),
  systemOverlayStyle: text(),
  semanticBack: text(),
  logoAction: action(),
  overrideElevation: real(),
  hideLogo: truth(false),
});

export const TopNavigationActionLegacyProperties = record('TopNavigationActionLegacyProperties', {
  icon: nested(LegacyIconProperties)(),
  color: text(),
  backgroundColor: text(),
  action: action(),
  semanticLabel: text(),
  key: text(),
});

export const BottomBarFlexStyleOverrides = record('BottomBarFlexStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
  borderTopColor: bound.oneOf(color)(),
  horizontalPadding: bound.real(),
  verticalPadding: bound.real(),
});

export const BottomBarFlexDefinition = record('BottomBarFlexDefinition', {
  ...header,
  child: present(bound.node()),
  styleOverrides: nested(BottomBarFlexStyleOverrides)(),
});

export const BottomBarFlexLegacyProperties = record('BottomBarFlexLegacyProperties', {
  horizontalPadding: real(),
  verticalPadding: real(),
  backgroundColor: asText(),
  backgroudColor: asText(),
  topBorder: truth(true),
  child: present(node()),
});
