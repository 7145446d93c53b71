import { type ReactNode, useSyncExternalStore } from 'react';
import { partName } from '../../engine/nodes/partName';
import { Button } from '../buttons/Button';
import type { AddToCartModel, AddToCartProperties } from './addToCartModel';
import css from './addToCartParts.module.css';
import type { AmountPicker } from './amountPicker';

interface AddToCartButtonProps {
  readonly model: AddToCartModel;
  readonly properties: AddToCartProperties;
  readonly size: 'small' | 'large';
  readonly testId: string | undefined;
}

/** The button that puts the selected amount into the cart. It shows a check mark when the cart has that amount. */
export function AddToCartButton({ model, properties, size, testId }: AddToCartButtonProps): ReactNode {
  const { addButtonText, updateButtonText, isLoading, disabled, semanticLabel } = properties;
  const effectOfTap = useSyncExternalStore(model.subscribe, () => model.effectOfTap);
  const text = effectOfTap === 'update' ? updateButtonText : addButtonText;
  return (
    <Button
      text={text}
      // Screen readers need a name even if the document has no text for the button.
      semanticLabel={text || addButtonText || semanticLabel || '✓'}
      size={size}
      shrinkWrapText={false}
      selected={effectOfTap === 'alreadyInCart' && !isLoading}
      loading={isLoading}
      disabled={disabled || effectOfTap === 'noneSelected'}
      // The large button of a "customQuantityAdd" keeps its colour while it is loading, even if it is disabled.
      backgroundColor={isLoading && size === 'large' ? 'qx-custom-surface-primary' : undefined}
      onTap={() => model.setCartToSelectedAmountIfDifferent()}
      testId={testId}
    />
  );
}

interface SuggestedAmountsProps {
  readonly items: NonNullable<AddToCartProperties['suggestedItems']>;
  readonly picker: AmountPicker;
  readonly disabled: boolean;
  readonly testId: string | undefined;
}

/** Buttons that select a suggested amount with one tap. */
export function SuggestedAmounts({ items, picker, disabled, testId }: SuggestedAmountsProps): ReactNode {
  return (
    <div className={css.suggestions}>
      {items.map(({ label, value }, index) => (
        <Button
          // biome-ignore lint/suspicious/noArrayIndexKey: two suggestions may be the same
          key={index}
          text={label}
          variant="secondary"
          disabled={disabled}
          onTap={() => picker.changeAmountWithinLimitsAndSend(value)}
          testId={partName(testId, `skeleton_top_${index}`)}
        />
      ))}
    </div>
  );
}
