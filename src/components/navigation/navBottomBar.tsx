import { useState, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { getIconLabel } from '../../design/icons';
import { BottomNavItemStyle, NavBottomBarStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { shadowToCss } from '../../design/values';
import { ActionDefinition } from '../../engine/actions/records';
import { component, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { isMap, listWithGapsOf, withAliases } from '../../records/codecs';
import { nested, prepared, record } from '../../records/record';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { CounterBadge, CounterStyleOverrides } from '../data/Counter';
import { Icon, IconDefinition, iconPropsFromDocument } from '../pictures/Icon';
import { useNodesInContext } from '../useNodesInContext';
import css from './navBottomBar.module.css';

const NavBottomBar = record('NavBottomBarDefinition', {
  ...header,
  /** The position of the selected tab, counted from 0. */
  selectedIndex: bound.integer(0),
  /**
   * One action for each tab, in the same order. The backend receives the position of the tab as `index`, unless the
   * parameters of the action already contain an `index`.
   */
  actions: listWithGapsOf(ActionDefinition)([]),
  /**
   * The tabs. Each is a node whose parameters can contain a `semanticLabel`, an `icon`, a `counter` and
   * `styleOverrides` for the counter.
   */
  children: bound.nodes([]),
});

const NavBottomBarDefinition = prepared(NavBottomBar, (bar) =>
  Array.isArray(bar.actions) ? { ...bar, actions: bar.actions.map(addIndexParameter) } : bar,
);

function addIndexParameter(action: unknown, position: number): unknown {
  if (!isMap(action)) return action;
  return { ...action, parameters: { index: String(position), ...(isMap(action.parameters) && action.parameters) } };
}

const NavBottomBarItem = record('NavBottomBarItemDefinition', {
  ...header,
  semanticLabel: bound.text(),
  icon: nested(IconDefinition)(),
  counter: bound.integer(),
  styleOverrides: withAliases(
    nested(CounterStyleOverrides)(CounterStyleOverrides.defaults),
    'styleOverrides',
    'counterStyleOverrides',
  ),
});

/** The properties of a tab. Older documents have a `title` instead of the `semanticLabel`. */
const NavBottomBarItemDefinition = prepared(NavBottomBarItem, ({ title, ...item }) => ({
  semanticLabel: title,
  ...item,
}));

/** The tabs at the bottom of the app's main pages. */
export const navBottomBar = component(
  NavBottomBarDefinition,
  ({ selectedIndex, actions, children }, self) => {
    const style = useStyle(NavBottomBarStyle);
    const itemStyle = useStyle(BottomNavItemStyle);
    const tabs = useNodesInContext(children, self);
    const [selected, select] = useSelectedTab(selectedIndex);
    const barClass = cssClass({
      backgroundColor: style.navBarColor,
      boxShadow: shadowToCss(style.boxShadow),
      '--active': itemStyle.activeIconColor,
      '--inactive': itemStyle.inactiveIconColor,
    });
    return (
      <nav {...self.root} className={`${css.bar} ${barClass}`}>
        {tabs.map((tab, index) => (
          <UnstyledButton
            // biome-ignore lint/suspicious/noArrayIndexKey: a tab is selected by its index
            key={index}
            className={`${css.item} ${cssClass({ minHeight: itemStyle.containerHeight, backgroundColor: itemStyle.containerColor })}`}
            aria-current={index === selected ? 'page' : undefined}
            onPress={() => {
              select(index);
              actions[index]?.({}, String(index));
            }}
            testId={self.partName(`gesture_detector_${index}`)}
          >
            <NodeView node={tab} as={tabContent} />
          </UnstyledButton>
        ))}
        {children.length > 0 && (
          <div
            className={`${css.indicator} ${cssClass({ width: `${100 / children.length}%`, transitionDuration: `${style.transitionDuration}ms`, '--place': String(selected) })}`}
          >
            <div
              className={cssClass({
                width: style.indicatorWidth,
                height: style.indicatorHeight,
                backgroundColor: style.indicatorColor,
              })}
            />
          </div>
        )}
      </nav>
    );
  },
  { padding: 'no' },
);

/**
 * Returns the tab to highlight, and a function that highlights another tab. Every main page has its own tab bar. When
 * the shopper taps a tab, the current page's bar highlights this tab at once. As soon as the new page is open, the old
 * page's bar highlights its own tab again, ready for when the shopper comes back.
 */
function useSelectedTab(indexInDocument: number) {
  const { layer } = useNodeScope();
  // While the shopper is in another tab, the depth is -1.
  const isOtherTabOpen = useSyncExternalStore(layer.subscribe, layer.depth) < 0;
  const [selection, setSelection] = useState({ highlighted: indexInDocument, indexInDocument });
  const hasDocumentChanged = selection.indexInDocument !== indexInDocument;
  const hasLeftForTappedTab = isOtherTabOpen && selection.highlighted !== indexInDocument;
  // Set the state during the render, and not in an effect, so that the old tab is never painted.
  if (hasDocumentChanged || hasLeftForTappedTab) setSelection({ highlighted: indexInDocument, indexInDocument });
  const highlight = (index: number) => setSelection({ highlighted: index, indexInDocument });
  return [selection.highlighted, highlight] as const;
}

/** The icon and the counter of a tab. */
const tabContent = component(
  NavBottomBarItemDefinition,
  ({ icon, counter = 0, semanticLabel, styleOverrides }, self) => {
    const iconProps = icon && iconPropsFromDocument(icon);
    const label = semanticLabel ?? iconProps?.label ?? (iconProps?.name && getIconLabel(iconProps.name));
    return (
      <>
        <Icon {...iconProps} size="large" color={undefined} label={label} testId={self.partName('icon')} />
        {counter > 0 && (
          <div className={`${css.counter} ${cssClass({ '--digits': String(String(counter).length) })}`}>
            <CounterBadge counter={counter} styleOverrides={styleOverrides} testId={self.partName('counter')} />
          </div>
        )}
      </>
    );
  },
  { padding: 'no' },
);
