import { useSyncExternalStore } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { WholePress } from '../overlays/WholePress';
import { ProductsActionDispatcherDefinition } from './definitions';
import { ProductList } from './productList';
import { useAround } from './useModel';

const noList = new ProductList({});

/** Sends the list that it stands in. It shows the one of its four children that says what can be done with the list. */
export const productsActionDispatcher = component(
  ProductsActionDispatcherDefinition,
  ({ action, ...children }, self) => {
    const { list = noList } = useAround();
    const state = useSyncExternalStore(list.subscribe, list.state);
    const send = () => {
      const { values, undo } = list.send();
      action?.(values, undefined, {
        isAlone: true,
        onCall:
          () =>
          ({ failed }) =>
            failed ? undo() : undefined,
      });
    };
    return (
      <WholePress
        onPress={state === 'enabled' || state === 'update' ? send : undefined}
        testId={self.root['data-testid']}
        buttonTestId={self.part('gesture_detector')}
      >
        <NodeView key={state} node={children[state]} />
      </WholePress>
    );
  },
);
