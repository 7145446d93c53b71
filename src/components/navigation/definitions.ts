import { alignment, brandSize, brandVariant, iconFontFamily } from '../../design/enumerations';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { plain } from '../../engine/nodes/fields';
import { header, type NodeDefinition, node, nodes, wordsOrNode } from '../../engine/nodes/node';
import type { Settled } from '../../engine/nodes/settle';
import { present, real, text, truth } from '../../records/kinds';
import { nested, type Of, record } from '../../records/record';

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
  title: present(wordsOrNode()),
  actions: nodes([]),
  flexibleSpace: node(),
  bottom: node(),
  semanticBack: text(),
  expandedHeight: real(),
  /** There is no logo then, and no arrow that leads back either. */
  hideLogo: truth(false),
  logoAction: action(),
  selectorAction: action(),
  selectorItems: nodes(),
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
