import { alignment, brandSize, brandVariant, iconFontFamily } from '../../design/enumerations';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { knownNameOf } from '../../engine/nodes/fields';
import { header, type NodeDefinition, node, nodes, textOrNode } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { boolean, real, requiredOrNull, text } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';

export const TopNavigationStyleOverrides = record('TopNavigationStyleOverrides', {
  /** The space to the left and right of the content. */
  topNavigationPadding: knownNameOf(space)(),
  /** The size of the logo. */
  brandSize: knownNameOf(brandSize)(),
  /** Which version of the logo to show. */
  brandVariant: knownNameOf(brandVariant)(),
  /** The icon after the title, if the title opens a list. */
  selectorIcon: text(),
  /** The icon of the back button. */
  backButtonIcon: text(),
  backgroundColor: knownNameOf(color)(),
  backButtonIconColor: knownNameOf(color)(),
  titleColor: knownNameOf(color)(),
  selectorIconFontFamily: knownNameOf(iconFontFamily)(),
  backButtonIconFontFamily: knownNameOf(iconFontFamily)(),
  /** If false, the bar has no shadow. */
  hasElevation: boolean(),
});

export const TopNavigationDefinition = record('TopNavigationDefinition', {
  ...header,
  /** The title, as a string or a node. */
  title: requiredOrNull(textOrNode()),
  /** Nodes at the end of the bar, such as a "topNavigationAction" or a "button". */
  actions: nodes([]),
  /** A node behind the bar, such as an image. */
  flexibleSpace: node(),
  /** A node below the title. */
  bottom: node(),
  /** The text of the back button for screen readers. */
  semanticBack: text(),
  /** Has no effect. Only the height of a "sliverTopNavigation" can change. */
  expandedHeight: real(),
  /** Hides the logo, and also the back button. */
  hideLogo: boolean(false),
  /** The action that runs on a tap on the logo. */
  logoAction: action(),
  /**
   * The action that runs when an entry of `selectorItems` is selected. The backend receives the position of the entry
   * as `selectedItem`, counted from 0.
   */
  selectorAction: action(),
  /** Entries to choose from, such as delivery addresses. A tap on the title opens the entries in a tray. */
  selectorItems: nodes(),
  /** A node above the `selectorItems`. */
  selectorHeader: node(),
  /** Closes the tray after an entry was selected. */
  willPopAfterSelect: boolean(true),
  styleOverrides: nested(TopNavigationStyleOverrides)(),
  /** The position of the title. Default: in the middle if there is a back button, otherwise next to the logo. */
  alignment: knownNameOf(alignment)(),
});

/** The properties that every top bar has, whether or not the bar collapses. */
export type TopBarProperties = Omit<
  Resolved<RecordOf<typeof TopNavigationDefinition>>,
  'bottom' | 'flexibleSpace' | 'expandedHeight' | keyof typeof header
> & {
  /** A node that the selector's tray shows instead of its header and items. */
  readonly selectorContentOverride?: NodeDefinition | undefined;
};
