import { createContext, type ReactNode, use, useId, useLayoutEffect, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { iconSize, size } from '../../design/enumerations';
import { optionSelectKind, optionSelectVariant } from '../../design/inputEnumerations';
import { OptionSelectStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { border, color, elevation, radius, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { bound, startValueOf } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, type NodeDefinition } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { nested, type RecordOf, record } from '../../records/record';
import { formatWithoutQuotes } from '../../records/values';
import type { Input, SentValues } from '../input';
import { Icon } from '../pictures/Icon';
import { useInput } from '../useInput';
import { Checkbox } from './Checkbox';
import css from './optionSelect.module.css';
import { OptionsWithSameFormId } from './optionsWithSameFormId';
import { Radio } from './Radio';
import { useFormValue } from './useFormValue';

const OptionSelectStyleOverrides = record('OptionSelectStyleOverrides', {
  /** In pixels. */
  minHeight: startValueOf(bound.real)(),
  /** Has no effect. */
  icon: startValueOf(bound.text)(),
  padding: startValueOf(bound.oneOf(space))(),
  /** The space below the option. */
  spacingBottom: startValueOf(bound.oneOf(space))(),
  /** Has no effect. */
  innerPadding: startValueOf(bound.oneOf(space))(),
  /** The background colour. The name of this property is misspelled: write "backgorund". */
  backgorund: startValueOf(bound.oneOf(color))(),
  /** Has no effect. */
  iconColor: startValueOf(bound.oneOf(color))(),
  /** Has no effect. */
  selectedIconColor: startValueOf(bound.oneOf(color))(),
  borderColor: startValueOf(bound.oneOf(color))(),
  borderColorSelected: startValueOf(bound.oneOf(color))(),
  borderSize: startValueOf(bound.oneOf(border))(),
  /** The width of the border during a tap. */
  borderSizeTapping: startValueOf(bound.oneOf(border))(),
  borderRadius: startValueOf(bound.oneOf(radius))(),
  /** Has no effect. */
  iconSize: startValueOf(bound.oneOf(iconSize))(),
  /**
   * The size of the shadow. The shadow is only shown if the option's own `elevation`, outside of `styleOverrides`, is
   * true.
   */
  elevation: startValueOf(bound.oneOf(elevation))(),
});

const OptionSelectDefinition = record('OptionSelectDefinition', {
  ...header,
  /** The content of the option. */
  child: startValueOf(bound.node)(),
  /**
   * With the variant "single": the value that is sent when the option is selected. With "multiple": true if the option
   * is initially selected.
   */
  value: startValueOf(bound.any)(),
  /**
   * Only for the variant "single": the value that is initially selected. The option is selected if its own `value`
   * equals `selectedValue`.
   */
  selectedValue: startValueOf(bound.text)(),
  /**
   * The action that runs when the option is selected or deselected. The backend can select another option by returning
   * the options with a different `selectedValue`.
   */
  onTap: action(),
  /**
   * Only for the variant "multiple": whether the option is initially selected. A `value` of true has the same effect.
   */
  selected: startValueOf(bound.boolean)(false),
  /** Adds a shadow. */
  elevation: startValueOf(bound.boolean)(false),
  /** If true, the option is only as wide as its content. */
  shrinkWrap: startValueOf(bound.boolean)(true),
  /** If false, shoppers can't change the option. */
  enabled: startValueOf(bound.boolean)(true),
  /** "single" is a radio button: only one option with the same `formId` can be selected. "multiple" is a check box. */
  variant: startValueOf(bound.oneOf(optionSelectVariant))('single'),
  /** "positive" and "negative" show an icon instead of the radio button or check box. */
  kind: startValueOf(bound.oneOf(optionSelectKind))('defaultState'),
  /**
   * The name under which the value is sent to the backend. With the variant "multiple", the value is "true" or "false".
   */
  formId: startValueOf(bound.text)(''),
  /** The size of the rounded corners. */
  corner: startValueOf(bound.oneOf(size))('medium'),
  styleOverrides: nested(OptionSelectStyleOverrides)(),
});

/** A group of radio buttons. Only one of them can be selected. */
interface RadioGroup {
  /** The `name` attribute of the radio buttons. */
  readonly name: string;
  /** The value of the selected option. */
  readonly choice: Pick<Input<string | undefined>, 'current' | 'subscribe' | 'set' | 'run' | 'addToRequest'>;
}

/** The data that an `optionSelectGroup` provides to its options. */
interface OptionGroup extends RadioGroup {
  /** The `formId` of each option, keyed by the option's value. */
  readonly formIds: Map<string, string>;
  readonly isMultiple: boolean;
  readonly kind: Properties['kind'];
}

type Properties = Resolved<RecordOf<typeof OptionSelectDefinition>>;

export const OptionGroupContext = createContext<OptionGroup | undefined>(undefined);

/** A selectable option with any content. It can belong to an `optionSelectGroup` or be used alone. */
export const optionSelect = component(OptionSelectDefinition, (properties, self) => {
  const group = use(OptionGroupContext);
  const isMultiple = group ? group.isMultiple : properties.variant === 'multiple';
  const props = { properties, self, value: formatWithoutQuotes(properties.value ?? null) };
  if (isMultiple) return <CheckboxOption {...props} />;
  if (group) return <GroupedOption {...props} group={group} />;
  // Selecting an option deselects the others with the same key or `formId`. An option with neither belongs to no group.
  return self.stableId === undefined ? <UngroupedOption {...props} /> : <OptionGroupedByFormId {...props} />;
});

interface OptionProps {
  readonly properties: Properties;
  readonly self: Self<Properties>;
  /** The `value` of the option as text. */
  readonly value: string;
}

/** An option with a check box. Several of these options can be selected at the same time. */
function CheckboxOption({ properties, self }: OptionProps) {
  const { formId, enabled, onTap } = properties;
  // Documents can select a check box with `value` or with `selected`.
  const isSelectedInDocument = ({ value, selected }: Properties) => value === true || selected;
  const toSentValues = (isSelected: boolean) => createSentValues(formId, String(isSelected));
  const choice = useInput(self, isSelectedInDocument, toSentValues);
  useFormValue(() => {
    if (enabled) choice.addToRequest();
  });
  const toggle = () => {
    const next = !choice.current();
    choice.set(next);
    choice.run(onTap, String(next));
  };
  const isSelected = choice.current();
  const testId = self.partName('option_select_multiple');
  const input = <Checkbox value={isSelected} onPress={toggle} disabled={!enabled} testId={testId} />;
  return <OptionBox properties={properties} self={self} isSelected={isSelected} input={input} />;
}

/** A radio button in an `optionSelectGroup`. */
function GroupedOption({ group, ...props }: OptionProps & { readonly group: OptionGroup }) {
  const { value, properties } = props;
  // If an option comes from a template, its `formId` is unknown until the option is drawn. So each option adds its own
  // `formId` to the group.
  useLayoutEffect(() => void group.formIds.set(value, properties.formId));
  return <RadioOption {...props} group={group} />;
}

/** A radio button that deselects all other options on the page that have the same `formId` or key. */
function OptionGroupedByFormId(props: OptionProps) {
  const { value, properties, self } = props;
  const { formId, selectedValue } = properties;
  const page = useNodeScope();
  // The options can be anywhere on the page, so they have no common parent that could create the group. Instead, the
  // first option creates the group in the page's memory, where the other options find it.
  const group = page.memory.getOrCreate(
    `exclusive group ${formId || self.stableId}`,
    () => new OptionsWithSameFormId(formId, page),
  );
  // Register this option with the group during the render, and not in an effect, because `RadioOption` below needs to
  // know which option the document selects. If React renders twice, the second call changes nothing.
  group.setOption(value, self.document, selectedValue === value);
  useLayoutEffect(() => group.mountOption(value), [group, value]);
  return <RadioOption {...props} group={group} />;
}

/**
 * A radio button outside a group. The button is selected if the `selectedValue` in its document equals its own `value`.
 * If `selectedValue` belongs to another option, the button isn't selected.
 */
function UngroupedOption(props: OptionProps) {
  const { value, properties, self } = props;
  const name = useId();
  const readSelectedValue = (latest: Properties) => latest.selectedValue;
  // If this option isn't selected, null removes the parameter from the request.
  const toSentValues = (selectedValue: string | undefined) =>
    createSentValues(properties.formId, selectedValue === value ? value : null);
  const choice = useInput(self, readSelectedValue, toSentValues);
  return <RadioOption {...props} group={{ name, choice }} />;
}

/**
 * Returns the value under two names: the option's `formId`, and "value", which every control sends with its actions.
 */
function createSentValues(formId: string, value: string | null): SentValues {
  return { [formId]: value, value };
}

/** An option with a radio button. Its `group` stores which option is selected, and sends the value of that option. */
function RadioOption({ properties, self, value, group }: OptionProps & { readonly group: RadioGroup }) {
  const { enabled, onTap } = properties;
  const { name, choice } = group;
  const isSelected = useSyncExternalStore(choice.subscribe, choice.current) === value;
  useFormValue(() => {
    if (enabled) choice.addToRequest();
  });
  const select = () => {
    choice.set(value);
    choice.run(onTap, value);
  };
  const testId = self.partName('option_select_single');
  const input = <Radio group={name} checked={isSelected} onPress={select} disabled={!enabled} testId={testId} />;
  return <OptionBox properties={properties} self={self} isSelected={isSelected} input={input} />;
}

interface OptionBoxProps extends Omit<OptionProps, 'value'> {
  readonly isSelected: boolean;
  /** The radio button or check box. */
  readonly input: ReactNode;
}

/** The content of an option with its radio button, check box or icon, in a frame. */
function OptionBox({ properties, self, isSelected, input }: OptionBoxProps) {
  const { child, enabled, corner, styleOverrides: overrides } = properties;
  const style = useStyle(OptionSelectStyle);
  const kind = use(OptionGroupContext)?.kind ?? properties.kind;
  const frameClass = cssClass({
    minHeight: overrides?.minHeight ?? style.minHeight,
    padding: overrides?.padding ?? style.padding,
    gap: style.innerPadding,
    background: overrides?.backgorund ?? (enabled ? style.backgorund : style.borderColorDisabled),
    borderRadius: overrides?.borderRadius ?? style[cornerRadii[corner]],
    boxShadow: properties.elevation ? (overrides?.elevation ?? style.elevation) : undefined,
    '--line': overrides?.borderSize ?? (enabled ? style.borderSize : style.borderSizeDisabled),
    '--line-color': overrides?.borderColor ?? (enabled ? style.borderColor : style.borderColorDisabled),
    '--chosen-color': overrides?.borderColorSelected ?? style[selectedBorderColors[kind]],
    '--pressed-line': overrides?.borderSizeTapping ?? style.borderSizeTapping,
  });
  return (
    <div
      className={`${properties.shrinkWrap ? '' : css.filled} ${cssClass({ paddingBottom: overrides?.spacingBottom ?? style.spacingBottom })}`}
      {...self.root}
    >
      {/* biome-ignore lint/a11y/noLabelWithoutControl: `input` is a check box or a radio button */}
      <label
        className={`${css.option} ${frameClass}`}
        data-enabled={enabled || undefined}
        data-chosen={isSelected || undefined}
        data-testid={self.partName('gesture_detector')}
      >
        <span className={kind === 'defaultState' ? css.input : css.unseen}>{input}</span>
        <div
          className={properties.shrinkWrap ? css.narrow : css.wide}
          data-testid={self.partName('option_select_content')}
        >
          {child && <NodeView node={child} />}
        </div>
        {kind !== 'defaultState' && (
          <span className={css.sign} data-testid={self.partName('option_select_positive')}>
            <Icon
              name={style[kind === 'positive' ? 'iconPositive' : 'iconNegative']}
              size={style.iconSize}
              color={style[kind === 'positive' ? 'iconColorPositive' : 'iconColorNegative']}
            />
          </span>
        )}
      </label>
    </div>
  );
}

/**
 * Returns the `formId` of each option, keyed by the option's value. Options from templates are missing here: they are
 * added later, when they are drawn.
 */
export function mapOptionValuesToFormFieldIds(nodes: readonly NodeDefinition[]): Map<string, string> {
  const options = nodes.filter(({ template }) => !template);
  return new Map(
    options.map(({ parameters }) => {
      const { value = null, formId } = OptionSelectDefinition.read(parameters, () => {});
      return [formatWithoutQuotes(value), formId];
    }),
  );
}

const cornerRadii = { small: 'borderRadiusSmall', medium: 'borderRadiusMedium', large: 'borderRadiusLarge' } as const;

const selectedBorderColors = {
  defaultState: 'borderColorSelected',
  positive: 'borderColorSelectedPositive',
  negative: 'borderColorSelectedNegative',
} as const;
