import { createContext, use, useId, useLayoutEffect, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { iconSize, optionSelectKind, optionSelectVariant, size } from '../../design/enumerations';
import { OptionSelectStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { border, color, elevation, radius, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { bound, ignoreBinding } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, type NodeDefinition } from '../../engine/nodes/node';
import { nested, record } from '../../records/record';
import { toPlainText } from '../../records/values';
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
   * is selected at first.
   */
  value: ignoreBinding(bound.any)(),
  /**
   * Only for the variant "single": the value that is selected at first. The option is selected if this equals its
   * `value`.
   */
  selectedValue: ignoreBinding(bound.text)(),
  /**
   * The action that runs when the option is selected or deselected. If the response replaces the option, and the new
   * one has another `selectedValue`, the option with that value is selected.
   */
  onTap: action(),
  /** Only for the variant "multiple": whether the option is selected at first. `value` with true does the same. */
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
  /** The name under which the value is sent to the backend. With the variant "multiple" it is "true" or "false". */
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
type Options = Map<string, { readonly formId: string; readonly isGiven: boolean }>;

interface OptionGroup extends ExclusiveGroup {
  readonly several: boolean;
  readonly sign: 'defaultState' | 'positive' | 'negative';
}

export const OptionGroupContext = createContext<OptionGroup | undefined>(undefined);

/** An option with any content, which a tap selects. It can belong to an `optionSelectGroup` or be used alone. */
export const optionSelect = component(
  OptionSelectDefinition,
  ({ child, value, enabled, formId, onTap, corner, styleOverrides: overrides, ...properties }, self) => {
    const style = useStyle(OptionSelectStyle);
    const group = use(OptionGroupContext);
    // The properties of the group win over `variant` and `kind` of the option. `variant` says whether several options
    // can be selected, `kind` which icon marks them.
    const several = group ? group.several : properties.variant === 'multiple';
    const sign = group?.sign ?? properties.kind;
    const text = toPlainText(value ?? null);
    // An option without a group, key or `formId` has no others to exclude. It works like a check box.
    const isAlone = several || (!group && self.identity === undefined);
    const sentFor = (isTicked: boolean) => (several ? String(isTicked) : isTicked ? text : null);
    const tick = useInput(
      self,
      (now) => (several ? now.value === true || now.selected : now.selectedValue === text),
      (isTicked): SentValues => (isAlone ? { [formId]: sentFor(isTicked), value: sentFor(isTicked) } : {}),
    );
    const lone = useExclusiveGroup(self, formId, text);
    const exclusiveGroup = group ?? lone;
    if (!isAlone) {
      exclusiveGroup.options.delete(text);
      exclusiveGroup.options.set(text, { formId, isGiven: properties.selectedValue === text });
    }
    const chosen = useSyncExternalStore(exclusiveGroup.choice.subscribe, exclusiveGroup.choice.current);
    const isChosen = isAlone ? tick.current() : chosen === text;
    useAlwaysValidFormField(() => {
      if (enabled) (isAlone ? tick : exclusiveGroup.choice).addToRequest();
    });
    const choose = () => {
      if (isAlone) tick.set(!several || !tick.current());
      else exclusiveGroup.choice.set(text);
      const told = several ? String(tick.current()) : text;
      (isAlone ? tick : exclusiveGroup.choice).run(onTap, told, { [formId]: told, value: told });
    };
    const input = several ? (
      <Checkbox
        value={isChosen}
        onPress={choose}
        disabled={!enabled}
        testId={self.partName('option_select_multiple')}
      />
    ) : (
      <Radio
        group={exclusiveGroup.name}
        checked={isChosen}
        onPress={choose}
        disabled={!enabled}
        testId={self.partName('option_select_single')}
      />
    );
    const frameClass = cssClass({
      minHeight: overrides?.minHeight ?? style.minHeight,
      padding: overrides?.padding ?? style.padding,
      gap: style.innerPadding,
      background: overrides?.backgorund ?? (enabled ? style.backgorund : style.borderColorDisabled),
      borderRadius: overrides?.borderRadius ?? style[cornerRadii[corner]],
      boxShadow: properties.elevation ? (overrides?.elevation ?? style.elevation) : undefined,
      '--line': overrides?.borderSize ?? (enabled ? style.borderSize : style.borderSizeDisabled),
      '--line-color': overrides?.borderColor ?? (enabled ? style.borderColor : style.borderColorDisabled),
      '--chosen-color': overrides?.borderColorSelected ?? style[chosenColors[sign]],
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
          data-chosen={isChosen || undefined}
          data-testid={self.partName('gesture_detector')}
        >
          <span className={sign === 'defaultState' ? css.input : css.unseen}>{input}</span>
          <div
            className={properties.shrinkWrap ? css.narrow : css.wide}
            data-testid={self.partName('option_select_content')}
          >
            {child && <NodeView node={child} />}
          </div>
          {sign !== 'defaultState' && (
            <span className={css.sign} data-testid={self.partName('option_select_positive')}>
              <Icon
                name={style[sign === 'positive' ? 'iconPositive' : 'iconNegative']}
                size={style.iconSize}
                color={style[sign === 'positive' ? 'iconColorPositive' : 'iconColorNegative']}
              />
            </span>
          )}
        </label>
      </div>
    );
  },
);

/**
 * Returns the group of an option that isn't in an `optionSelectGroup`. All such options with the same `formId` form a
 * group.
 */
function useExclusiveGroup({ identity, document }: Self, formId: string, value: string): ExclusiveGroup {
  const page = useNodeScope();
  const name = useId();
  const rivals = page.memory.getOrCreate(`rivals ${formId || (identity ?? name)}`, () => {
    const options: Options = new Map();
    const readGivenValue = () => [...options].findLast(([, { isGiven }]) => isGiven)?.[0] ?? '';
    const toSentValues = (chosen: string) => createRequestValues(chosen, options);
    const shown: string[] = [];
    /** An option that isn't drawn may be in a closed tray. It is only removed if it is gone from the page, too. */
    const removeValuesGoneFromPage = (isThere: (text: string) => boolean) => {
      for (const value of options.keys()) if (!shown.includes(value) && !isThere(value)) options.delete(value);
    };
    return {
      name,
      options,
      shown,
      choice: new Input(page, { readGivenValue, toSentValues, removeValuesGoneFromPage, document }),
    };
  });
  const hasValueInDocument = () => document?.selectedValue !== undefined;
  rivals.choice.options = {
    ...rivals.choice.options,
    document,
    hasValueInDocument,
    isNameless: identity === undefined,
  };
  useLayoutEffect(() => {
    const { choice, shown } = rivals;
    const end = choice.markMounted();
    shown.push(value);
    return () => {
      shown.splice(shown.indexOf(value), 1);
      end();
    };
  }, [rivals, value]);
  return rivals;
}

/**
 * Reads the options of a group, including those that aren't drawn yet. Options from templates are added when they are
 * drawn.
 */
export function readOptionsExceptTemplates(nodes: readonly NodeDefinition[]): Options {
  const overrides = nodes.filter(({ template }) => !template);
  return new Map(
    overrides.map(({ parameters }) => {
      const { value = null, formId } = OptionSelectDefinition.read(parameters, () => {});
      return [toPlainText(value), { formId, isGiven: false }];
    }),
  );
}

export function createRequestValues(chosenValue: string, options: Options): SentValues {
  const none = Object.fromEntries([...options.values()].map(({ formId }) => [formId, null]));
  const option = options.get(chosenValue);
  return option ? { ...none, [option.formId]: chosenValue, value: chosenValue } : none;
}

const cornerRadii = { small: 'borderRadiusSmall', medium: 'borderRadiusMedium', large: 'borderRadiusLarge' } as const;

const chosenColors = {
  defaultState: 'borderColorSelected',
  positive: 'borderColorSelectedPositive',
  negative: 'borderColorSelectedNegative',
} as const;
