import { useRef, useState } from 'react';
import { useNodeScope } from '../../engine/nodes/component';
import type { Settled, Trigger } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import { useFormField } from '../fields/useFormField';
import type { SingleSelectionDropdownDefinition } from './definitions';

type Properties = Pick<
  Settled<Of<typeof SingleSelectionDropdownDefinition>>,
  'enabled' | 'formId' | 'required' | 'requiredText' | 'errorText'
>;

interface Chosen {
  /** The places of the chosen options, as the backend reads them. */
  readonly places: string;
  readonly values: string;
}

/** What dropdowns have in common: when they ask for a choice, and what they tell the page. */
export function useDropdown(properties: Properties, chosen: () => Chosen | undefined) {
  const { enabled, formId, required, requiredText = '', errorText } = properties;
  const { form, inputValues } = useNodeScope();
  const button = useRef<HTMLButtonElement>(null);
  const [isLookedAt, setLookedAt] = useState(false);
  /** The fault that the shopper has seen to. */
  const [mended, setMended] = useState<string>();
  useFormField({
    get element() {
      return button.current;
    },
    isValid: () => !(enabled && required && !chosen()),
    showFault: () => setLookedAt(true),
    save() {
      const now = enabled ? chosen() : undefined;
      if (now) inputValues.add({ [formId]: now.values, [placeKey]: now.places });
    },
  });
  const missing = isLookedAt && required && !chosen() ? requiredText : undefined;
  return {
    button,
    error: errorText && errorText !== mended ? errorText : missing,
    /** The shopper has looked at all options. */
    end() {
      setLookedAt(true);
      setMended(errorText);
    },
    /** The action waits while the page has a form, unless its parameters say otherwise. */
    tell(action: Trigger | undefined, { places, values }: Chosen, input: string) {
      const told = { [formId]: `[${values}]`, [placeKey]: places };
      inputValues.add({ ...action?.parameters, ...told });
      if (!form.isShown || inputValues.get('Galvor:sendEvent') === 'true') action?.(told, input);
    },
  };
}

const placeKey = 'Galvor:index';
