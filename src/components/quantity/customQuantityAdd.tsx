/*
 * Draws two amount pickers and one button that share a single model. The wrapper passes the node's
 * properties on and derives a React key from them. `CustomQuantityAdd` obtains the model and hands
 * one of its pickers to each stepper, while the button receives the whole model, because it needs
 * both amounts. The info tray is separate: it reads only texts and nodes from the properties and
 * never touches the model.
 */
import type { ReactNode } from 'react';
import { component, type Self } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { useTray } from '../overlays/useTray';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import { AmountStepper } from './AmountStepper';
import { AddToCartButton, SuggestedAmounts } from './addToCartParts';
import css from './customQuantityAdd.module.css';
import { CustomQuantityAddDefinition } from './definitions';
import { PickerBox } from './PickerBox';
import { ReturnableModel } from './returnableModel';
import { createPickerId, useRememberedPickerModel } from './usePickerModel';

/**
 * Derived from the definition, so a field that is added to or removed from
 * `CustomQuantityAddDefinition` changes this type too.
 */
type Properties = Resolved<RecordOf<typeof CustomQuantityAddDefinition>>;

/**
 * Two pickers and a button: the first picker is for a product in returnable containers, the second for the empty
 * containers that the shopper returns. The button puts both into the cart.
 */
export const customQuantityAdd = component(
  CustomQuantityAddDefinition,
  (properties, self) => <CustomQuantityAdd key={createPickerId(properties)} properties={properties} self={self} />,
  { padding: 'no' },
);

/**
 * React keeps this component's hook state only while the key from `createPickerId` stays the same.
 * With another key, the component is mounted anew and the old state is dropped.
 */
function CustomQuantityAdd({ properties, self }: { properties: Properties; self: Self }): ReactNode {
  const model = useRememberedPickerModel(ReturnableModel, properties, self);
  const { suggestedItems, disabled, semanticLabel, returnableInfoTitle, returnableSavingsText } = properties;
  // Suggested amounts act on `model.picker` only, so a tap on one doesn't directly select a number
  // of returned containers. An empty `returnableSavingsText`, which is the default, draws nothing
  // below the second stepper.
  return (
    <PickerBox self={self} label={semanticLabel}>
      <div className={css.part}>
        <AmountStepper
          picker={model.picker}
          size="medium"
          disabled={disabled}
          label={semanticLabel}
          testId={self.partName('quantity_quantifier')}
        />
        {suggestedItems && (
          <SuggestedAmounts items={suggestedItems} picker={model.picker} disabled={disabled} testId={undefined} />
        )}
      </div>
      <div className={css.returnable}>
        <div className={css.head}>
          <Icon name="recycle" size="large" color="qx-color-semantic-success-text" />
          <Text
            fontWeight="qx-font-weight-semibold"
            lineHeight="qx-font-line-height-5"
            testId={self.partName('returnable_title')}
          >
            {returnableInfoTitle}
          </Text>
          <InfoButton properties={properties} self={self} />
        </div>
        <div className={css.containers}>
          <Text
            fontSize="qx-font-size-2"
            lineHeight="qx-font-line-height-5"
            testId={self.partName('returnable_message')}
          >
            {properties.returnableInfoMessage}
          </Text>
          <div className={css.count}>
            <AmountStepper
              picker={model.returnedContainersPicker}
              size="small"
              disabled={disabled}
              label={returnableInfoTitle}
              testId={self.partName('returnable_quantity_quantifier')}
            />
            {returnableSavingsText && (
              <Text
                color="qx-color-semantic-error-text"
                fontSize="qx-font-size-2"
                lineHeight="qx-font-line-height-5"
                align="right"
              >
                {returnableSavingsText}
              </Text>
            )}
          </div>
        </div>
      </div>
      <div className={css.part}>
        <AddToCartButton model={model} properties={properties} size="large" testId={self.partName('upsert')} />
      </div>
    </PickerBox>
  );
}

/** The info icon, which opens a tray about returnable containers. */
function InfoButton({ properties, self }: { properties: Properties; self: Self }): ReactNode {
  const { infoTrayTitle, infoTrayContent, returnableInfoTitle } = properties;
  // Without a title node, `header` is undefined, so no `NodeView` is created for it.
  const header = infoTrayTitle && <NodeView node={infoTrayTitle} />;
  // This is a hook, so it has to run on every render, even if the document has no tray content.
  // For that reason the check for `infoTrayContent` comes later, inside `tray.draw`.
  const tray = useTray(self, { trayType: 'fixedHeader', header, nodes: [infoTrayTitle, infoTrayContent] });
  // The title is an empty text by default, so `||` is needed here: `??` would keep the empty text
  // and leave the icon button without a label. Example: '' becomes 'info', but 'Bottles' stays
  // 'Bottles'.
  return (
    <>
      <UnstyledButton label={returnableInfoTitle || 'info'} onPress={tray.open}>
        <Icon name="info" size="large" color="qx-custom-icon-label-primary" />
      </UnstyledButton>
      {tray.draw(infoTrayContent && <NodeView node={infoTrayContent} />)}
    </>
  );
}
