import { createContext, type ReactNode, use, useId, useLayoutEffect, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { iconSize, size } from '../../design/enumerations';
import { optionSelectKind, optionSelectVariant } from '../../design/inputEnumerations';
import { OptionSelectStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { border, color, elevation, radius, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { bound, ignoreBinding } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, type NodeDefinition } from '../../engine/nodes/node';
import type { NodeScope } from '../../engine/nodes/nodeScope';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { JsonMap } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { formatAnyValue } from '../../records/values';
import { Input, type SentValues, useInput } from '../input';
import { Icon } from '../pictures/Icon';
import { Checkbox } from './Checkbox';
import css from './optionSelect.module.css';
import { Radio } from './Radio';
import { useAlwaysValidFormField } from './useAlwaysValidFormField';

const OptionSelectStyleOverrides = record('OptionSelectStyleOverrides', {
  /** In pixels. */
  minHeight: ignoreBinding(bound.real)(),
  /** Has no effect. */
  icon: ignoreBinding(bound.text)(),
  padding: ignoreBinding(bound.oneOf(space))(),
  /** The space below the option. */
  spacingBottom: ignoreBinding(bound.oneOf(space))(),
  /** Has no effect. */
  innerPadding: ignoreBinding(bound.oneOf(space))(),
  /** The background colour. The name is misspelled. */
  backgorund: ignoreBinding(bound.oneOf(color))(),
  /** Has no effect. */
  iconColor: ignoreBinding(bound.oneOf(color))(),
  /** Has no effect. */
  selectedIconColor: ignoreBinding(bound.oneOf(color))(),
  borderColor: ignoreBinding(bound.oneOf(color))(),
  borderColorSelected: ignoreBinding(bound.oneOf(color))(),
  borderSize: ignoreBinding(bound.oneOf(border))(),
  /** The width of the border during a tap. */
  borderSizeTapping: ignoreBinding(bound.oneOf(border))(),
  borderRadius: ignoreBinding(bound.oneOf(radius))(),
  /** Has no effect. */
  iconSize: ignoreBinding(bound.oneOf(iconSize))(),
  /** The shadow. It is only shown if the option's own `elevation` is true. */
  elevation: ignoreBinding(bound.oneOf(elevation))(),
});

const OptionSelectDefinition = record('OptionSelectDefinition', {
  ...header,
  /** The content of the option. */
  child: ignoreBinding(bound.node)(),
  /**
   * With the variant "single": the value that is sent when the option is selected. With "multiple": true if the option
   * is initially selected.
   */
  value: ignoreBinding(bound.any)(),
  /**
   * Only for the variant "single": the value that is initially selected. The option is selected if its own `value`
   * equals `selectedValue`.
   */
  selectedValue: ignoreBinding(bound.text)(),
  /**
   * The action that runs when the option is selected or deselected. If the response contains a new version of the
   * option with another `selectedValue`, the option with that value becomes selected.
   */
  onTap: action(),
  /**
   * Only for the variant "multiple": whether the option is initially selected. A `value` of true has the same effect.
   */
  selected: ignoreBinding(bound.boolean)(false),
  /** Adds a shadow. */
  elevation: ignoreBinding(bound.boolean)(false),
  /** If true, the option is only as wide as its content. */
  shrinkWrap: ignoreBinding(bound.boolean)(true),
  /** If false, shoppers can't change the option. */
  enabled: ignoreBinding(bound.boolean)(true),
  /** "single" is a radio button: only one option with the same `formId` can be selected. "multiple" is a check box. */
  variant: ignoreBinding(bound.oneOf(optionSelectVariant))('single'),
  /** "positive" and "negative" show an icon instead of the radio button or check box. */
  kind: ignoreBinding(bound.oneOf(optionSelectKind))('defaultState'),
  /**
   * The name under which the value is sent to the backend. With the variant "multiple", the value is "true" or "false".
   */
  formId: ignoreBinding(bound.text)(''),
  /** The size of the rounded corners. */
  corner: ignoreBinding(bound.oneOf(size))('medium'),
  styleOverrides: nested(OptionSelectStyleOverrides)(),
});

/** Options of which only one can be selected. Each option is a component of its own. */
interface ExclusiveGroup {
  /** The `name` attribute of the radio buttons. */
  readonly name: string;
  /** The value of the selected option. */
  readonly choice: Input<string>;
  readonly options: Options;
}

/** The options by their values. If the document selects several of them, the one that was drawn last wins. */
type Options = Map<string, { readonly formId: string; readonly isSelectedInDocument: boolean }>;

interface OptionGroup extends ExclusiveGroup {
  readonly isMultiple: boolean;
  readonly kind: Properties['kind'];
}

type Properties = Resolved<RecordOf<typeof OptionSelectDefinition>>;

export const OptionGroupContext = createContext<OptionGroup | undefined>(undefined);

/** An option with any content, which a tap selects. It can belong to an `optionSelectGroup` or be used alone. */
export const optionSelect = component(OptionSelectDefinition, (properties, self) => {
  const group = use(OptionGroupContext);
  const isMultiple = group ? group.isMultiple : properties.variant === 'multiple';
  // A single option without a group, key or `formId` has no other options that it could deselect.
  const isIndependent = isMultiple || (!group && self.identity === undefined);
  return isIndependent ? (
    <IndependentOption properties={properties} self={self} isMultiple={isMultiple} />
  ) : (
    <ExclusiveOption properties={properties} self={self} />
  );
});

interface OptionProps {
  readonly properties: Properties;
  readonly self: Self<Properties>;
}

/** An option that can be selected together with others. */
function IndependentOption({ properties, self, isMultiple }: OptionProps & { readonly isMultiple: boolean }) {
  const { value = null, formId, enabled, onTap } = properties;
  const valueIfSelected = formatAnyValue(value);
  const group = useId();
  const toSentValue = (isSelected: boolean) => {
    if (isMultiple) return String(isSelected);
    return isSelected ? valueIfSelected : null;
  };
  const choice = useInput(
    self,
    (latest) => (isMultiple ? latest.value === true || latest.selected : latest.selectedValue === valueIfSelected),
    (isSelected): SentValues => ({ [formId]: toSentValue(isSelected), value: toSentValue(isSelected) }),
  );
  useAlwaysValidFormField(() => {
    if (enabled) choice.addToRequest();
  });
  const isSelected = choice.current();
  const press = () => {
    // A radio button can't be deselected.
    const willBeSelected = !isMultiple || !choice.current();
    choice.set(willBeSelected);
    choice.run(onTap, String(toSentValue(willBeSelected)));
  };
  const input = isMultiple ? (
    <Checkbox value={isSelected} onPress={press} disabled={!enabled} testId={self.partName('option_select_multiple')} />
  ) : (
    <OptionRadio group={group} isSelected={isSelected} onPress={press} enabled={enabled} self={self} />
  );
  return <OptionBox properties={properties} self={self} isSelected={isSelected} input={input} />;
}

/** An option that deselects the other options of its group. */
function ExclusiveOption({ properties, self }: OptionProps) {
  const { formId, enabled, onTap } = properties;
  const value = formatAnyValue(properties.value ?? null);
  const ungroupedOptions = useExclusiveGroup(self, formId, value);
  const { name, options, choice } = use(OptionGroupContext) ?? ungroupedOptions;
  // The group reads its selected value from `options`, so this option must be up to date before `choice.current` is
  // called. Deleting it first moves it to the end of the map, because it was drawn last.
  options.delete(value);
  options.set(value, { formId, isSelectedInDocument: properties.selectedValue === value });
  const isSelected = useSyncExternalStore(choice.subscribe, choice.current) === value;
  useAlwaysValidFormField(() => {
    if (enabled) choice.addToRequest();
  });
  const select = () => {
    choice.set(value);
    choice.run(onTap, value, { [formId]: value, value });
  };
  const input = <OptionRadio group={name} isSelected={isSelected} onPress={select} enabled={enabled} self={self} />;
  return <OptionBox properties={properties} self={self} isSelected={isSelected} input={input} />;
}

interface OptionRadioProps extends Pick<OptionProps, 'self'> {
  readonly group: string;
  readonly isSelected: boolean;
  readonly onPress: () => void;
  readonly enabled: boolean;
}

function OptionRadio({ group, isSelected, onPress, enabled, self }: OptionRadioProps) {
  return (
    <Radio
      group={group}
      checked={isSelected}
      onPress={onPress}
      disabled={!enabled}
      testId={self.partName('option_select_single')}
    />
  );
}

interface OptionBoxProps extends OptionProps {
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
 * Returns the group of an option that isn't in an `optionSelectGroup`. All such options with the same `formId` form a
 * group.
 */
function useExclusiveGroup({ identity, document }: Self, formId: string, value: string): ExclusiveGroup {
  const page = useNodeScope();
  const name = useId();
  const groupId = formId || (identity ?? name);
  const group = page.memory.getOrCreate(`exclusive group ${groupId}`, () => createExclusiveGroup(page, name, document));
  // The group has no document of its own, so it uses that of the option that was drawn last. It needs the document
  // during rendering, because `choice.current` checks for new values in it.
  group.choice.options = {
    ...group.choice.options,
    document,
    hasValueInDocument: () => document?.selectedValue !== undefined,
    isNameless: identity === undefined,
  };
  useLayoutEffect(() => group.markOptionMounted(value), [group, value]);
  return group;
}

/** Creates a group without options. Each option adds itself to `options` when it is drawn. */
function createExclusiveGroup(page: NodeScope, name: string, document: JsonMap | undefined) {
  const options: Options = new Map();
  /** The values of the options that are on the screen. */
  const drawnValues: string[] = [];
  const choice = new Input(page, {
    document,
    readGivenValue: () => [...options].findLast(([, { isSelectedInDocument }]) => isSelectedInDocument)?.[0] ?? '',
    toSentValues: (selectedValue: string) => createValuesClearingOtherOptions(selectedValue, options),
    removeValuesGoneFromPage(isOnPage) {
      // An option that isn't drawn may be in a closed tray. It is only removed if it is gone from the page, too.
      for (const value of options.keys()) {
        if (!drawnValues.includes(value) && !isOnPage(value)) options.delete(value);
      }
    },
  });
  return {
    name,
    options,
    choice,
    /** Called when an option is on the screen. Returns a function to call when it no longer is. */
    markOptionMounted(value: string) {
      const markUnmounted = choice.mount();
      drawnValues.push(value);
      return () => {
        drawnValues.splice(drawnValues.indexOf(value), 1);
        markUnmounted();
      };
    },
  };
}

/**
 * Reads the options of a group, including those that aren't drawn yet. Options from templates are added when they are
 * drawn.
 */
export function readOptionsExceptTemplates(nodes: readonly NodeDefinition[]): Options {
  const options: Options = new Map();
  for (const { template, parameters } of nodes) {
    if (template) continue;
    const { value = null, formId } = OptionSelectDefinition.read(parameters, () => {});
    options.set(formatAnyValue(value), { formId, isSelectedInDocument: false });
  }
  return options;
}

/** Returns the value of the selected option under its `formId`, and null for the `formId` of all other options. */
export function createValuesClearingOtherOptions(selectedValue: string, options: Options): SentValues {
  const emptyValues = Object.fromEntries([...options.values()].map(({ formId }) => [formId, null]));
  const option = options.get(selectedValue);
  return option ? { ...emptyValues, [option.formId]: selectedValue, value: selectedValue } : emptyValues;
}

const cornerRadii = { small: 'borderRadiusSmall', medium: 'borderRadiusMedium', large: 'borderRadiusLarge' } as const;

const selectedBorderColors = {
  defaultState: 'borderColorSelected',
  positive: 'borderColorSelectedPositive',
  negative: 'borderColorSelectedNegative',
} as const;
