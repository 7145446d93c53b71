/*
 * Draws an amount picker with a button for the cart and, if the document has them, suggested
 * amounts. All parts work on one remembered `AddToCartModel`: the stepper and the suggestions use
 * its `picker`, while the button gets the whole model. Whether there are suggestions also decides
 * the layout and the sizes.
 */
import { type ReactNode, useSyncExternalStore } from 'react';
import { action } from '../../engine/actions/records';
import { component, type Self } from '../../engine/nodes/component';
import { node } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { boolean, integer, mapOf, required, text } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { convertOlder, LegacyIconProperties } from '../convertOlder';
import { AmountStepper } from './AmountStepper';
import { AddToCartModel } from './addToCartModel';
import { AddToCartButton, SuggestedAmounts } from './addToCartParts';
import { QuantityAddDefinition } from './definitions';
import { PickerBox, PickerMessage } from './PickerBox';
import css from './quantityAdd.module.css';
import { createPickerId, useRememberedPickerModel } from './usePickerModel';

/**
 * Describes the older format, in which `add` and `update` are whole nodes. The rules below take
 * only the texts out of them for the button, and `action` becomes `onAddPressed`. If `enableBlur`
 * is left out it counts as true, unlike in the older format of `quantity`.
 */
const QuantityAddLegacyProperties = record('QuantityAddLegacyProperties', {
  identifier: required(text()),
  hType: required(text()),
  /** Has no effect. */
  additionalInfo: mapOf(text)(),
  initialValue: integer(),
  suggestValue: integer(),
  start: required(integer()),
  end: required(integer()),
  add: required(node()),
  update: required(node()),
  checked: required(node()),
  limit: boolean(false),
  warningValue: integer(),
  warningMessage: text(),
  warningColor: text(),
  warningIcon: nested(LegacyIconProperties)(),
  maxValueMessage: text(),
  warningShouldBlock: boolean(false),
  action: action(),
  onChanged: action(),
  initialWarningMessage: boolean(false),
  disabled: boolean(false),
  keepAlive: boolean(false),
  enableBlur: boolean(true),
  semanticQuantity: text(),
  semanticLabel: text(),
});

type Properties = Resolved<RecordOf<typeof QuantityAddDefinition>>;

/** A picker for the amount of a product, with a button that puts it into the cart. */
export const quantityAdd = component(
  QuantityAddDefinition,
  (properties, self) => <QuantityAdd key={createPickerId(properties)} properties={properties} self={self} />,
  {
    older: {
      record: QuantityAddLegacyProperties,
      rules: {
        enableBlur: { from: 'enableBlur' },
        allowOverflow: { valueByKey: [['maxValueMessage', false]] },
        addButtonText: { from: 'add.parameters.text', as: convertOlder.text },
        updateButtonText: { from: 'update.parameters.text', as: convertOlder.text },
        onAddPressed: { from: 'action' },
      },
    },
  },
);

/**
 * The key that `quantityAdd` sets makes React start again with fresh state when the id of the
 * picker changes.
 */
function QuantityAdd({ properties, self }: { properties: Properties; self: Self }): ReactNode {
  const model = useRememberedPickerModel(AddToCartModel, properties, self);
  const { suggestedItems, disabled, semanticLabel, errorMessage, warningMessage } = properties;
  // The value comes from the model, but the subscription is to its picker. `showsWarning` may
  // therefore change only together with a notification of the picker, or the message would stay
  // outdated until the next redraw.
  const showsWarning = useSyncExternalStore(model.picker.subscribe, () => model.showsWarning);
  // An empty list counts as large too. The parts are then stacked, and `SuggestedAmounts` is drawn
  // without items.
  const isLarge = suggestedItems !== undefined;
  return (
    <PickerBox self={self} label={semanticLabel}>
      <PickerMessage error={errorMessage} warning={warningMessage} showsWarning={showsWarning} />
      <div className={isLarge ? css.column : css.row}>
        <AmountStepper
          picker={model.picker}
          size={isLarge ? 'medium' : 'small'}
          disabled={disabled}
          label={semanticLabel}
          testId={self.partName('quantity_quantifier')}
        />
        {suggestedItems && (
          <SuggestedAmounts
            items={suggestedItems}
            picker={model.picker}
            disabled={disabled}
            testId={self.root['data-testid']}
          />
        )}
        <AddToCartButton
          model={model}
          properties={properties}
          size={isLarge ? 'large' : 'small'}
          testId={self.partName('upsert')}
        />
      </div>
    </PickerBox>
  );
}
