import { useId, useMemo } from 'react';
import { optionSelectKind, optionSelectVariant } from '../../design/inputEnumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import type { SentValues } from '../input';
import { useInput } from '../useInput';
import { mapOptionValuesToFormFieldIds, OptionGroupContext, optionSelect } from './optionSelect';
import css from './optionSelect.module.css';

const OptionSelectGroupDefinition = record('OptionSelectGroupDefinition', {
  ...header,
  /** The options: nodes of the type "optionSelect". */
  children: required(bound.nodes()),
  /**
   * The `value` of the option that is initially selected. Has no effect with the variant "multiple", where each option
   * is initially selected if its own `value` is true.
   */
  selectedValue: bound.name(''),
  /** Whether shoppers can select one option or several. This setting overrides the `variant` of the options. */
  variant: bound.oneOf(optionSelectVariant)('single'),
  /**
   * "positive" and "negative" show an icon instead of the radio buttons or check boxes. This setting overrides the
   * `kind` of the options.
   */
  kind: bound.oneOf(optionSelectKind)('defaultState'),
  /** The name of the group for screen readers. */
  semanticLabel: bound.text(),
});

/** A list of options, from top to bottom. */
export const optionSelectGroup = component(
  OptionSelectGroupDefinition,
  ({ children, variant, kind, semanticLabel }, self) => {
    // If the group has no key, the `formId`s of its options identify the group.
    const names = children.flatMap(({ parameters }) => parameters.formId ?? []);
    const stableId = self.stableId ?? (names.length > 0 ? JSON.stringify(names) : undefined);
    const name = useId();
    const formIds = useMemo(() => mapOptionValuesToFormFieldIds(children), [children]);
    const choice = useInput(
      self,
      (latest) => latest.selectedValue,
      (selectedValue) => toSentValues(selectedValue, formIds),
      stableId,
    );
    const isMultiple = variant === 'multiple';
    const role = isMultiple ? 'group' : 'radiogroup';
    return (
      <div role={role} {...ariaAttributes(semanticLabel, role)} className={css.group} {...self.root}>
        {/* This object is new each time, so that the options are drawn again when another one is selected. */}
        <OptionGroupContext value={{ name, choice, formIds, kind, isMultiple }}>
          <NodeList nodes={children} as={optionSelect} />
        </OptionGroupContext>
      </div>
    );
  },
);

/** Returns the value of the selected option under its `formId`, and null for the `formId` of all other options. */
function toSentValues(selectedValue: string, formIds: ReadonlyMap<string, string>): SentValues {
  const emptyValues = Object.fromEntries([...formIds.values()].map((formId) => [formId, null]));
  const formId = formIds.get(selectedValue);
  return formId === undefined ? emptyValues : { ...emptyValues, [formId]: selectedValue, value: selectedValue };
}
