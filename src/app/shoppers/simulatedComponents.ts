import { useSyncExternalStore } from 'react';
import { useInput, useInputWithoutRedraw } from '../../components/input';
import { QuantityDefinition } from '../../components/quantity/definitions';
import { QuantityModel } from '../../components/quantity/quantityModel';
import { useRememberedPickerModel } from '../../components/quantity/usePickerModel';
import { action } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { ComponentRegistry, type DrawnComponent } from '../../engine/nodes/componentRegistry';
import { bound } from '../../engine/nodes/fields';
import { header, type NodeDefinition, nodes } from '../../engine/nodes/node';
import type { NodeScope } from '../../engine/nodes/nodeScope';
import type { Trigger } from '../../engine/nodes/resolveProperties';
import { useOverlay } from '../../engine/overlays/useOverlay';
import { text } from '../../records/codecs';
import { record } from '../../records/record';
import { trayPrefix } from './shopDocuments';

/** What shoppers see of a component, and do with it. */
export interface ShownControl {
  readonly text: string;
  set(value: string): void;
  /** It says so beside its text. */
  readonly isRefused?: boolean;
  /** What a press of it is known by. */
  readonly pressId?: string | undefined;
  /** What stands in it, under names that begin with its own. */
  readonly content?: { readonly name: string; readonly scope: NodeScope; readonly nodes: readonly NodeDefinition[] };
}

/** Nobody draws it any further. */
const asReactNode = (part: ShownControl) => part as never;

const Control = record('Control', {
  ...header,
  value: bound.text(''),
  formId: bound.text(''),
  onChanged: action(),
  onTap: action(),
});

interface ControlProperties {
  readonly value: string;
  readonly formId: string;
  readonly onChanged: Trigger | undefined;
}

const quantity = component(QuantityDefinition, (properties, self) => {
  const { picker } = useRememberedPickerModel(QuantityModel, properties, self);
  const { text } = useSyncExternalStore(picker.subscribe, picker.view);
  return asReactNode({ text, set: (value) => picker.setToNearestPossible(Number(value)) });
});

const choice = component(Control, ({ formId, onChanged }, self) => {
  const input = useInput(self, getInitialValue, (value) => ({ [formId]: value }));
  const set = (value: string) => {
    input.set(value);
    input.run(onChanged, value);
  };
  return asReactNode({ text: input.current(), set });
});

const field = component(Control, ({ formId, onChanged }, self: Self<ControlProperties>) => {
  const input = useInputWithoutRedraw(self, getInitialValue, (value) => ({ [formId]: value }), { isText: true });
  const text = useSyncExternalStore(input.subscribe, input.current);
  const isRefused = useSyncExternalStore(input.subscribe, input.isRefused);
  const set = (value: string) => {
    input.set(value);
    input.run(onChanged, value, undefined, { isTyped: true });
  };
  return asReactNode({ text, set, isRefused });
});

/** An order gets a number, with which it is told. */
const button = component(Control, ({ value, formId, onTap }) => {
  const set = (number: string) => void onTap?.(formId === '' ? {} : { [formId]: number });
  return asReactNode({ text: value, set, pressId: onTap?.parameters?.key ?? undefined });
});

const Container = record('Container', { ...header, name: text(''), content: nodes([]) });

/** Partial updates reach a control without a name by what is around it. */
const box = component(Container, ({ name, content }) => {
  const scope = useNodeScope();
  return asReactNode({ text: '', set() {}, content: { name, scope, nodes: content } });
});

/** `set` opens it. What is in it has a scope of its own, which the overlay puts around what React would draw there. */
const tray = component(Container, ({ content }, self) => {
  const overlay = useOverlay(self);
  const drawn = overlay.draw(null) as
    | { readonly children: { readonly props: { readonly value: NodeScope } } }
    | undefined;
  const inside = drawn && { name: trayPrefix, scope: drawn.children.props.value, nodes: content };
  return asReactNode({ text: '', set: () => void overlay.open({ modal: true }), ...(inside && { content: inside }) });
});

const getInitialValue = ({ value }: ControlProperties) => value;

/** Components as far as shoppers notice them: they hold what they hold in the app, and have no looks. */
export const simulatedComponents = Object.assign(
  new ComponentRegistry<DrawnComponent>().add({ quantity, choice, field, button, box, tray }),
  {
    // The app has pages of its own for what goes wrong.
    has: () => true,
  },
);
