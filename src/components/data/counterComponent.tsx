/*
 * Wraps `Counter` as a node component, without `key` and with the root's test id.
 */
import { component } from '../../engine/nodes/component';
import { Counter } from './Counter';
import { CounterDefinition } from './definitions';

export const counter = component(CounterDefinition, ({ key, ...properties }, self) => (
  <Counter {...properties} testId={self.root['data-testid']} />
));
