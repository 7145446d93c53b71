import { useSyncExternalStore } from 'react';
import { DebouncedChange, type UnsentChange } from '../../engine/actions/debouncedChange';
import { action } from '../../engine/actions/records';
import { component, useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node } from '../../engine/nodes/node';
import { requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { PressAreaIgnoringInnerButtons } from '../overlays/PressAreaIgnoringInnerButtons';
import { ProductList } from './productList';
import { useSurroundingProductAndList } from './usePickerModel';

const ProductsActionDispatcherDefinition = record('ProductsActionDispatcherDefinition', {
  ...header,
  /**
   * The action that runs on a tap. The backend receives the `identifier` and `type` of the list, the ids of all
   * products as `itemIdentifiers` ("cola,tea"), and the amount of each product under its id.
   */
  action: action(),
  /** The node to show when the list can be sent. */
  enabled: requiredOrNull(node()),
  /** The node to show when the list can't be sent, because all amounts are 0 or a minimum isn't reached. */
  disabled: requiredOrNull(node()),
  /** The node to show when the shopper has changed an amount after sending the list to the backend. */
  update: requiredOrNull(node()),
  /** The node to show after the list was sent, until the shopper changes the list again. */
  pressed: requiredOrNull(node()),
});

const emptyList = new ProductList({});

/**
 * A button that sends the product list around it to the backend. The button shows one of its four children, depending
 * on the state of the list.
 */
export const productsActionDispatcher = component(
  ProductsActionDispatcherDefinition,
  ({ action, ...children }, self) => {
    const { list = emptyList } = useSurroundingProductAndList();
    const { outbox } = useNodeScope();
    const state = useSyncExternalStore(list.subscribe, list.state);
    const send = () => {
      // Pending changes to single products are sent before the list.
      outbox.sendPendingChanges();
      const callbacks = list.markAsSent();
      // Without an action, no request is sent. The button still changes, as if the list had been sent.
      if (!action) return;
      const values = list.createRequestValues();
      const run: UnsentChange['run'] = (callbacksAndEdit) =>
        action(values, undefined, { sendsOnlyOwnValues: true, ...callbacksAndEdit });
      // `DebouncedChange` gets no delay, so the action runs immediately.
      new DebouncedChange(outbox).send({ run, ...callbacks });
    };
    return (
      <PressAreaIgnoringInnerButtons
        onPress={state === 'enabled' || state === 'update' ? send : undefined}
        testId={self.root['data-testid']}
        buttonTestId={self.partName('gesture_detector')}
      >
        <NodeView key={state} node={children[state]} />
      </PressAreaIgnoringInnerButtons>
    );
  },
);
