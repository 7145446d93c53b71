import { useRef, useState } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import type { Resolved, Trigger } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { useFormField } from '../fields/useFormField';
import type { SentValues } from '../input';
import { useInput } from '../input';
import type { SingleSelectionDropdownDefinition } from './definitions';
import { findCurrentIndex, type PickedOption } from './pickedOption';

type Properties = Pick<
  Resolved<RecordOf<typeof SingleSelectionDropdownDefinition>>,
  'enabled' | 'formId' | 'required' | 'requiredText' | 'errorText' | 'children'
>;

/** What dropdowns have in common: what is chosen, when they ask for a choice, and what they tell the page. */
export function useDropdown<P extends Properties>(
  self: Self<P>,
  properties: Properties,
  kind: 'single' | 'multiple',
  readInitialSelection: (properties: P) => readonly PickedOption[],
) {
  const { children: options, enabled, formId, required, requiredText = '', errorText } = properties;
  const { form, inputValues, states } = useNodeScope();
  const faultPath = self.statePathOf('errorText');
  const button = useRef<HTMLButtonElement>(null);
  const isSaved = useRef(false);
  const [isLookedAt, setLookedAt] = useState(false);
  /** The document whose fault the shopper has seen to. */
  const [mended, setMended] = useState<object>();
  const allValues = options.map((option) => option?.value ?? '');
  const placesOf = (chosen: readonly PickedOption[]) =>
    // Nobody has to choose the only option.
    kind === 'single' && options.length === 1
      ? [0]
      : chosen.map((picked) => findCurrentIndex(picked, allValues)).filter((place) => options[place]);
  const write = (chosen: readonly PickedOption[]): SentValues => {
    const places = placesOf(chosen);
    const values = places.map((place) => allValues[place]).join(', ');
    if (kind === 'multiple') return { [formId]: `[${values}]`, [indexKey]: `[${places.join(', ')}]` };
    if (places.length === 0) return { [formId]: null, [indexKey]: null };
    // Backends read a single choice without brackets when a form is sent.
    return { [formId]: isSaved.current ? values : `[${values}]`, [indexKey]: String(places[0]) };
  };
  const choice = useInput(self, readInitialSelection, write);
  const places = () => placesOf(choice.current());
  const isMissing = () => places().length === 0;
  const asksForChoice = () => enabled && required && isMissing();
  useFormField({
    get element() {
      return button.current;
    },
    isValid: () => !asksForChoice(),
    isSentAnyway: true,
    showError: () => setLookedAt(true),
    addValueToRequest() {
      isSaved.current = true;
      if (!isMissing()) inputValues.readFrom(choice);
    },
  });
  const isFaulty = errorText !== undefined && errorText !== '' && (faultPath !== undefined || self.document !== mended);
  return {
    button,
    /** The places of the chosen options. */
    places,
    error: isFaulty ? errorText : isLookedAt && asksForChoice() ? requiredText : undefined,
    /** The shopper has looked at all options. */
    handleClose() {
      setLookedAt(true);
      setMended(self.document);
      // When the backend says the same again it is news, even if it was asked before.
      if (isFaulty && faultPath !== undefined) states.findOwnOrLatestState(self.context?.id)?.setAll([[faultPath, '']]);
    },
    /** The action waits while the page has a form, unless its parameters say otherwise. */
    choose(next: readonly number[], action: Trigger | undefined, input: string, more?: Parameters<Trigger>[2]) {
      isSaved.current = false;
      inputValues.addFromAction(action?.parameters ?? {});
      choice.set(next.map((index) => ({ index, value: allValues[index] ?? '' })));
      if (!form.hasFormOnScreen || inputValues.get('Galvor:sendEvent') === 'true')
        choice.run(action, input, choice.sent(), more);
    },
  };
}

const indexKey = 'Galvor:index';
