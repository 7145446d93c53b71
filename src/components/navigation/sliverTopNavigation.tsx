import { look } from '../../design/look';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { isMap } from '../../records/kinds';
import { CollapsingHead } from './CollapsingHead';
import { SliverTopNavigationDefinition, SliverTopNavigationLegacyProperties } from './laterDefinitions';
import { olderActions, olderBackground, olderColor } from './olderKeys';
import { useSelection } from './Selector';
import { SelectorRow } from './SelectorRow';
import css from './sliverTopNavigation.module.css';
import { TopBar } from './TopBar';

/** The top bar of a page that scrolls away, collapses or comes back with the page. */
export const sliverTopNavigation = component(
  SliverTopNavigationDefinition,
  ({ key, ...properties }, self) => {
    const { title, selectorContentOverride, selectorPosition, bottomSelectorText, bottom } = properties;
    const { flexibleSpace, styleOverrides: own } = properties;
    const style = useStyle(TopNavigationStyle);
    const bar = { ...properties, actions: properties.actions ?? [] };
    const selection = useSelection(bar);
    const canSelect = selection.items.length > 0 || selectorContentOverride !== undefined;
    const selectsBelow = selectorPosition === 'bottom' && bottomSelectorText !== undefined && canSelect;
    // A title of the document's own has no arrow.
    const isPlain = selectorPosition === 'bottom' || isMap(title);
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
