import { useSyncExternalStore } from 'react';
import { QuantityDefinition } from '../../components/quantity/definitions';
import { QuantityModel } from '../../components/quantity/quantityModel';
import { useRememberedPickerModel } from '../../components/quantity/usePickerModel';
import { useInput, useInputWithoutRedraw } from '../../components/useInput';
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

/** The part of a component that a shopper can see and use. */
export interface ShownControl {
  readonly text: string;
  set(value: string): void;
  /** Whether the control shows a message that its value was refused. */
  readonly isRefused?: boolean;
  /**
   * The idempotency key that the next press of the button sends. The shop ignores a second request with the same key.
   */
  readonly pressKey?: string | undefined;
  /** The nodes inside the component. `name` is the prefix of their names. */
  readonly content?: { readonly name: string; readonly scope: NodeScope; readonly nodes: readonly NodeDefinition[] };
}

/** Components normally return React nodes. The simulated screen reads the control instead of drawing it. */
const asReactNode = (control: ShownControl) => control as never;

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
  return asReactNode({ text, set: (value) => picker.changeAmountWithinLimitsAndSend(Number(value)) });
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

/** A press on an order button calls `set` with the order number, and the button sends this number. */
const button = component(Control, ({ value, formId, onTap }) => {
  const set = (number: string) => void onTap?.(formId === '' ? {} : { [formId]: number });
  return asReactNode({ text: value, set, pressKey: onTap?.parameters?.key ?? undefined });
});

const Container = record('Container', { ...header, name: text(''), content: nodes([]) });

/** A box around a control that has no id. A response can replace the control only by replacing the whole box. */
const box = component(Container, ({ name, content }) => {
  const scope = useNodeScope();
  return asReactNode({ text: '', set() {}, content: { name, scope, nodes: content } });
});

/**
 * A tray that opens when `set` is called. `useOverlay` wraps the content of the tray in a component that provides a
 * scope. Without React, nothing renders this component. So the tray calls the component itself, and reads the scope
 * from the result.
 */
const tray = component(Container, ({ content }, self) => {
  const overlay = useOverlay(self);
  const portal = overlay.draw(null) as OverlayPortal | undefined;
  const openTray = () => void overlay.open({ modal: true });
  if (!portal) return asReactNode({ text: '', set: openTray });
  const { type: drawContent, props } = portal.children;
  const scope = drawContent(props).props.value;
  return asReactNode({ text: '', set: openTray, content: { name: trayPrefix, scope, nodes: content } });
});

/** The parts of the React portal from `useOverlay` that the simulation needs. */
interface OverlayPortal {
  readonly children: {
    readonly type: (props: unknown) => { readonly props: { readonly value: NodeScope } };
    readonly props: unknown;
  };
}

const getInitialValue = ({ value }: ControlProperties) => value;

/**
 * Simplified components that draw nothing. They store their values in the same way as the components of the real app.
 */
export const simulatedComponents = Object.assign(
  new ComponentRegistry<DrawnComponent>().add({ quantity, choice, field, button, box, tray }),
  {
    // The app's built-in error pages use component types that the simulation lacks, so `has` accepts every type.
    has: () => true,
  },
);
