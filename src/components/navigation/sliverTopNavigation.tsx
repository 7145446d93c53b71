import {
  alignment,
  brandSize,
  brandVariant,
  iconFontFamily,
  topNavigationSelectorPosition,
} from '../../design/enumerations';
import { look } from '../../design/look';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node, nodes, wordsOrNode } from '../../engine/nodes/node';
import { present, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { CollapsingHead } from './CollapsingHead';
import { olderActions, olderBackground, olderColor } from './olderKeys';
import { selectionIn } from './Selector';
import { SelectorRow } from './SelectorRow';
import css from './sliverTopNavigation.module.css';
import { TopBar } from './TopBar';

const SliverTopNavigationStyleOverrides = record('SliverTopNavigationStyleOverrides', {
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

const SliverTopNavigationDefinition = record('SliverTopNavigationDefinition', {
  ...header,
  title: present(wordsOrNode()),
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
  /** There is no logo then, and no arrow that leads back either. */
  hideLogo: bound.truth(false),
  logoAction: action(),
  selectorAction: action(),
  selectorItems: nodes(),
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

const SliverTopNavigationLegacyProperties = record('SliverTopNavigationLegacyProperties', {
  title: present(wordsOrNode()),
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

/** The top bar of a page that scrolls away, collapses or comes back with the page. */
export const sliverTopNavigation = component(
  SliverTopNavigationDefinition,
  ({ key, ...properties }, self) => {
    const { title, selectorContentOverride, selectorPosition, bottomSelectorText, bottom } = properties;
    const { flexibleSpace, styleOverrides: own } = properties;
    const style = useStyle(TopNavigationStyle);
    const bar = { ...properties, actions: properties.actions ?? [] };
    const selection = selectionIn(bar);
    const canSelect = selection.items.length > 0 || selectorContentOverride !== undefined;
    const selectsBelow = selectorPosition === 'bottom' && bottomSelectorText !== undefined && canSelect;
    // A title of the document's own has no arrow.
    const isPlain = selectorPosition === 'bottom' || typeof title === 'object';
    const background = own?.backgroundColor ?? style.backgroundColor;
    const surface = look({
      backgroundColor: background,
      '--status-bar': background,
      '--shadow': own?.hasElevation === false ? undefined : style.elevation,
    });
    const toolbar = selectsBelow ? 76 : properties.toolbarHeight;
    const below = bottom ? properties.bottomPreferedSize : 0;
    return (
      <CollapsingHead
        {...properties}
        expanded={properties.expandedHeight ?? toolbar + below}
        collapsed={(properties.collapsedHeight ?? toolbar) + below}
        space={flexibleSpace && <NodeView node={flexibleSpace} />}
        bottom={
          bottom && (
            <div className={`${css.bottom} ${look({ minHeight: below })}`}>
              <NodeView node={bottom} />
            </div>
          )
        }
        className={`${css.surface} ${properties.forceElevated ? '' : css.rising} ${surface}`}
        testId={self.root['data-testid']}
      >
        <TopBar
          bar={isPlain ? { ...bar, selectorItems: undefined, selectorContentOverride: undefined } : bar}
          self={self}
          isTitleWide={typeof title === 'object'}
        />
        {selectsBelow && <SelectorRow {...selection} text={bottomSelectorText} testId={self.part('selector')} />}
      </CollapsingHead>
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
