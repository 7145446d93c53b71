/*
 * The controls around a picker: one button that puts the chosen amount into the cart, and a row of
 * buttons that choose an amount. Neither keeps state of its own. Taps go to the model or its
 * picker, and the add button takes its look from the step that the model derives from the chosen
 * amount and the known one.
 */
import { type ReactNode, useCallback, useSyncExternalStore } from 'react';
import { partName } from '../../engine/nodes/partName';
import type { Listener } from '../../engine/state/listeners';
import { Button } from '../buttons/Button';
import type { AddModel, AddProperties } from './addModel';
import css from './addParts.module.css';
import type { Picker } from './picker';

interface AddButtonProps {
  readonly model: AddModel;
  readonly properties: AddProperties;
  readonly size: 'small' | 'large';
  readonly testId: string | undefined;
}

/** Puts the amount into the cart, and shows when it is there. */
export function AddButton({ model, properties, size, testId }: AddButtonProps): ReactNode {
  const { addButtonText, updateButtonText, isLoading, disabled, semanticLabel } = properties;
  // A stable function, because React subscribes again whenever it gets a different one. The arrow
  // function also keeps `this` bound to the model.
  const subscribe = useCallback((listener: Listener) => model.subscribe(listener), [model]);
  // The step is a plain string, so going from 2 to 3 with 1 in the cart stays "update" and causes
  // no render here.
  const step = useSyncExternalStore(subscribe, () => model.step);
  const isDone = step === 'done';
  // An empty text makes the button below take its name for screen readers from the fallbacks.
  const text = isDone ? '' : step === 'update' ? updateButtonText : addButtonText;
  return (
    <Button
      text={text}
      semanticLabel={text === '' ? addButtonText || semanticLabel || '✓' : undefined}
      size={size}
      shrinkWrapText={false}
      selected={isDone && !isLoading}
      loading={isLoading}
      disabled={disabled || step === 'nothing'}
      backgroundColor={isLoading && size === 'large' ? 'qx-custom-surface-primary' : undefined}
      onTap={() => model.add()}
      testId={testId}
    />
  );
}

interface SuggestionsProps {
  readonly items: NonNullable<AddProperties['suggestedItems']>;
  readonly picker: Picker;
  readonly disabled: boolean;
  readonly testId: string | undefined;
}

/** Amounts to choose from. */
export function Suggestions({ items, picker, disabled, testId }: SuggestionsProps): ReactNode {
  return (
    <div className={css.suggestions}>
      {items.map(({ label, value }, index) => (
        <Button
          // biome-ignore lint/suspicious/noArrayIndexKey: two may be the same
          key={index}
          text={label}
          variant="secondary"
          disabled={disabled}
          onTap={() => picker.choose(value)}
          testId={partName(testId, `skeleton_top_${index}`)}
        />
      ))}
    </div>
  );
}
