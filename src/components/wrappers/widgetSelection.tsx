import { useCallback, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { component, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, key, NodeContext } from '../../engine/nodes/node';
import type { ContextState } from '../../engine/state/contextState';
import { required, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import layout from '../layout/layout.module.css';

const WidgetSelectionDefinition = record('WidgetSelectionDefinition', {
  ...header,
  child: required(bound.node()),
  /** A name that no other selectable part of the page has. With null the part can't be selected. */
  widgetKey: requiredOrNull(key()),
});

/** A part of a page that can be selected. Only one part of a page is selected at a time. A second tap deselects it. */
export const widgetSelection = component(WidgetSelectionDefinition, ({ child, widgetKey }, self) => {
  const [selected, select] = useSelection();
  const isSelected = selected === widgetKey;
  const borderClass = cssClass({
    border: `1px solid ${isSelected ? 'qx-color-semantic-error-text' : 'qx-color-interface-surface-clear'}`,
  });
  return (
    <PressArea
      className={`${layout.box} ${borderClass}`}
      current={isSelected}
      onPress={widgetKey === undefined ? undefined : () => select(isSelected ? '' : widgetKey)}
      testId={self.root['data-testid']}
      buttonTestId={self.partName('gesture_detector')}
    >
      <NodeView node={child} />
    </PressArea>
  );
});

const selectedWidgetPath = 'widget_selection.id';

/** The page state that stores which part of the page is selected. Documents can bind other components to this state. */
const selectionContext = NodeContext.read({
  id: 'widget_selection_selected_widget',
  contextData: [{ path: selectedWidgetPath, value: '' }],
});

/** Returns the `widgetKey` of the selected part of the page, and a function that selects another part. */
function useSelection(): [selected: unknown, select: (key: string) => void] {
  const state = useSharedSelectionState();
  const subscribe = useCallback(
    (listener: () => void) => state.subscribeToEntry(selectedWidgetPath, listener),
    [state],
  );
  const selected = useSyncExternalStore(subscribe, () => state.get(selectedWidgetPath));
  return [selected, (key) => state.set(selectedWidgetPath, key)];
}

/**
 * Returns the state that all selectable parts of a page share. The first part creates this state, and it exists as long
 * as one of the parts is on the page.
 */
function useSharedSelectionState(): ContextState {
  const { states } = useNodeScope();
  const [state] = useState(() => states.takeOverOrCreateStateForNode(selectionContext));
  useLayoutEffect(() => states.keepStateWhileMounted(state), [states, state]);
  return state;
}
