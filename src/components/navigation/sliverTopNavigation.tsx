import { cssClass } from '../../design/cssClass';
import {
  alignment,
  brandSize,
  brandVariant,
  iconFontFamily,
  topNavigationSelectorPosition,
} from '../../design/enumerations';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node, nodes, textOrNode } from '../../engine/nodes/node';
import { boolean, real, required, requiredOrNull, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { CollapsingHeader } from './CollapsingHeader';
import { olderActions, olderBackground, olderColor } from './olderKeys';
import { SelectorRow } from './SelectorRow';
import css from './sliverTopNavigation.module.css';
import { getSelectorProps } from './TitleWithSelector';
import { TopBar } from './TopBar';

const SliverTopNavigationStyleOverrides = record('SliverTopNavigationStyleOverrides', {
  /** The space to the left and right of the content. */
  topNavigationPadding: bound.oneOf(space)(),
  /** The size of the logo. */
  brandSize: bound.oneOf(brandSize)(),
  /** Which version of the logo to show. */
  brandVariant: bound.oneOf(brandVariant)(),
  /** Has no effect. Use `hasElevation`. */
  elevation: bound.real(),
  /** The icon after the title, if the title opens a list. */
  selectorIcon: bound.text(),
  /** The icon of the back button. */
  backButtonIcon: bound.text(),
  backgroundColor: bound.oneOf(color)(),
  backButtonIconColor: bound.oneOf(color)(),
  titleColor: bound.oneOf(color)(),
  selectorIconFontFamily: bound.oneOf(iconFontFamily)(),
  backButtonIconFontFamily: bound.oneOf(iconFontFamily)(),
  /** If false, the bar has no shadow. */
  hasElevation: bound.boolean(),
});

const SliverTopNavigationDefinition = record('SliverTopNavigationDefinition', {
  ...header,
  /** The title, as a string or a node. */
  title: requiredOrNull(textOrNode()),
  /** Nodes at the end of the bar, such as a "topNavigationAction" or a "button". */
  actions: bound.nodes(),
  /** A node behind the bar, such as a "flexibleSpaceBar". The node disappears while the bar collapses. */
  flexibleSpace: bound.node(),
  /** A node below the title. The node stays visible when the bar has collapsed. */
  bottom: bound.node(),
  /** The text of the back button for screen readers. */
  semanticBack: bound.text(),
  /**
   * The height of the bar in pixels while the page is scrolled to its top. Default: `toolbarHeight` plus the height of
   * the `bottom`.
   */
  expandedHeight: real(),
  /** The height in pixels after collapsing, without the `bottom`. Default: `toolbarHeight`. */
  collapsedHeight: bound.real(),
  /** If true, the collapsed bar stays at the top of the screen. If false, it scrolls away with the page. */
  pinned: bound.boolean(true),
  /** Shows the bar again as soon as the shopper scrolls up, anywhere on the page. */
  floating: bound.boolean(false),
  /** Only with `floating`: the bar never stays half visible, but appears or disappears completely. */
  snap: bound.boolean(false),
  /** If true, the bar always has a shadow. If false, the bar only has a shadow while content is behind it. */
  forceElevated: bound.boolean(true),
  /** Makes the bar grow when the page is pulled down. */
  stretch: bound.boolean(false),
  /** Hides the logo, and also the back button. */
  hideLogo: bound.boolean(false),
  /** The action that runs on a tap on the logo. */
  logoAction: action(),
  /**
   * The action that runs when an entry of `selectorItems` is selected. The backend receives the position of the entry
   * as `selectedItem`, counted from 0.
   */
  selectorAction: action(),
  /**
   * Entries to choose from, such as delivery addresses. A tap on the title or on the `bottomSelectorText` opens the
   * entries in a tray.
   */
  selectorItems: nodes(),
  /** A node to show in the tray instead of `selectorHeader` and `selectorItems`. */
  selectorContentOverride: bound.node(),
  /** A node above the `selectorItems`. */
  selectorHeader: bound.node(),
  /** Closes the tray after an entry was selected. */
  willPopAfterSelect: bound.boolean(true),
  styleOverrides: nested(SliverTopNavigationStyleOverrides)(),
  /** The height of `bottom`, in pixels. */
  bottomPreferedSize: bound.real(56),
  /** The position of the title. Default: in the middle if there is a back button, otherwise next to the logo. */
  alignment: bound.oneOf(alignment)(),
  /** What opens the tray: the title, or the `bottomSelectorText` below it. */
  selectorPosition: bound.oneOf(topNavigationSelectorPosition)('title'),
  /**
   * A text below the title. A tap on this text opens the tray. The text is only shown if `selectorPosition` is
   * "bottom".
   */
  bottomSelectorText: bound.text(),
  /** The height of the row with the title, in pixels. */
  toolbarHeight: bound.real(56),
});

const SliverTopNavigationLegacyProperties = record('SliverTopNavigationLegacyProperties', {
  title: requiredOrNull(textOrNode()),
  color: text(),
  backgroundColor: text(),
  action: node(),
  flexibleSpace: node(),
  bottom: node(),
  semanticBack: text(),
  expandedHeight: required(real()),
  collapsedHeight: real(),
  pinned: boolean(false),
  floating: boolean(false),
  snap: boolean(false),
  forceElevated: boolean(false),
  stretch: boolean(false),
});

const heightWithSelectorBelowPx = 76;

/** A top bar that scrolls with the page. It can collapse, or come back when the shopper scrolls up. */
export const sliverTopNavigation = component(
  SliverTopNavigationDefinition,
  ({ key, ...properties }, self) => {
    const { title, selectorContentOverride, selectorPosition, bottomSelectorText, bottom } = properties;
    const { flexibleSpace, styleOverrides: overrides } = properties;
    const style = useStyle(TopNavigationStyle);
    const bar = { ...properties, actions: properties.actions ?? [] };
    const selectorProps = getSelectorProps(bar);
    const canSelect = selectorProps.items.length > 0 || selectorContentOverride !== undefined;
    const hasSelectorBelow = selectorPosition === 'bottom' && bottomSelectorText !== undefined && canSelect;
    // The title doesn't open the tray with the `selectorItems` if the text below the title does so, or if the title is
    // a node instead of a string.
    const hasNoSelectorInTitle = selectorPosition === 'bottom' || typeof title === 'object';
    const background = overrides?.backgroundColor ?? style.backgroundColor;
    const barClass = cssClass({
      backgroundColor: background,
      '--status-bar': background,
      '--shadow': overrides?.hasElevation === false ? undefined : style.elevation,
    });
    const toolbarHeight = hasSelectorBelow ? heightWithSelectorBelowPx : properties.toolbarHeight;
    const bottomHeight = bottom ? properties.bottomPreferedSize : 0;
    return (
      <CollapsingHeader
        {...properties}
        expandedHeight={properties.expandedHeight ?? toolbarHeight + bottomHeight}
        collapsedHeight={(properties.collapsedHeight ?? toolbarHeight) + bottomHeight}
        background={flexibleSpace && <NodeView node={flexibleSpace} />}
        bottom={
          bottom && (
            <div className={`${css.bottom} ${cssClass({ minHeight: bottomHeight })}`}>
              <NodeView node={bottom} />
            </div>
          )
        }
        className={`${css.surface} ${properties.forceElevated ? '' : css.rising} ${barClass}`}
        testId={self.root['data-testid']}
      >
        <TopBar
          bar={hasNoSelectorInTitle ? { ...bar, selectorItems: undefined, selectorContentOverride: undefined } : bar}
          self={self}
          isTitleWide={typeof title === 'object'}
        />
        {hasSelectorBelow && (
          <SelectorRow {...selectorProps} text={bottomSelectorText} testId={self.partName('selector')} />
        )}
      </CollapsingHeader>
    );
  },
  {
    older: {
      record: SliverTopNavigationLegacyProperties,
      rules: {
        actions: olderActions,
        'styleOverrides.backgroundColor': olderBackground,
        'styleOverrides.backButtonIconColor': olderColor,
        'styleOverrides.titleColor': olderColor,
      },
    },
  },
);
