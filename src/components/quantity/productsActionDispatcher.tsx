import { useSyncExternalStore } from 'react';
import { action } from '../../engine/actions/records';
import { type Message, UnsentChange } from '../../engine/actions/unsentChanges';
import { component, useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node } from '../../engine/nodes/node';
import { present } from '../../records/kinds';
import { record } from '../../records/record';
import { WholePress } from '../overlays/WholePress';
import { ProductList } from './productList';
import { useAround } from './useModel';

const ProductsActionDispatcherDefinition = record('ProductsActionDispatcherDefinition', {
  ...header,
  /** Gets the list's "identifier", the products as "itemIdentifiers": "cola,tea", and how many of each: cola=2. */
  action: action(),
  enabled: present(node()),
  disabled: present(node()),
  update: present(node()),
  pressed: present(node()),
});

const noList = new ProductList({});

/** Sends the list that it stands in. It shows the one of its four children that says what can be done with the list. */
export const productsActionDispatcher = component(
  ProductsActionDispatcherDefinition,
  ({ action, ...children }, self) => {
    const { list = noList } = useAround();
    const { unsentChanges } = useNodeScope();
    const state = useSyncExternalStore(list.subscribe, list.state);
    const send = () => {
      // What its pickers have still to tell goes ahead of it.
      unsentChanges.sendAll();
      const { values, telling } = list.send();
      if (!action) return;
      const run: Message['run'] = (more) => action(values, undefined, { isAlone: true, ...more });
      new UnsentChange(unsentChanges).put({ run, ...telling });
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
