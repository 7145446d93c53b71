/*
 * Draws options as tappable frames around arbitrary content, either standing alone or inside a
 * group. A group hands its name, chosen value, sign and mode down through a context, and an option
 * that finds this context lets it override its own variant and kind. In a group with one choice
 * the group's value decides which option is chosen; otherwise each option relies on its own
 * choice. A tap updates the option's choice first, then the group or the rivals, and finally
 * reports the action.
 */
import { createContext, useContext, useId, useMemo } from 'react';
import { look } from '../../design/look';
import { OptionSelectStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import { copy } from '../../records/record';
import { plainText } from '../../records/values';
import { Icon } from '../pictures/Icon';
import { Checkbox } from './Checkbox';
import { OptionSelectDefinition, OptionSelectGroupDefinition } from './definitions';
import css from './OptionSelect.module.css';
import { Radio } from './Radio';
import { useChoice } from './useChoice';
import { useReport } from './useReport';
import { useRivals } from './useRivals';

/**
 * What a group shares with the options inside it.
 */
interface Group {
  readonly name: string;
  /** The value of the chosen option, where there is only one. */
  readonly chosen: string;
  /**
   * Called by an option of a single-choice group with its value as text.
   */
  readonly choose: (value: string) => void;
  readonly several: boolean;
  readonly sign: Sign;
}

type Sign = 'defaultState' | 'positive' | 'negative';

/**
 * Undefined means that the option stands outside a group and follows its own properties.
 */
const GroupContext = createContext<Group | undefined>(undefined);

/** A frame around anything, which is chosen with a tap: by itself, or as one of a group. */
export const optionSelect = component(
  OptionSelectDefinition,
  ({ child, value, enabled, formId, onTap, corner, styleOverrides: own, ...properties }, self) => {
    const style = useStyle(OptionSelectStyle);
    const group = useContext(GroupContext);
    const report = useReport();
    // Documents say in "variant" how many can be chosen, and in "kind" what that means.
    const several = group ? group.several : properties.variant === 'multiple';
    const sign = group?.sign ?? properties.kind;
    // Values are compared as text, so the group and its options must both use this form.
    const text = plainText(value ?? null);
    // With several choices, either `selected` or a `value` of true makes the option start as
    // chosen. With a single choice, its value must match `selectedValue`.
    const choice = useChoice(self, (now) =>
      several ? now.selected || now.value === true : now.selectedValue === plainText(now.value ?? null),
    );
    // Hooks must run on every render, so this one is also called where the option has no rivals.
    // Only a single-choice option outside a group passes its `formId`.
    const rivals = useRivals(group || several ? '' : formId, choice);
    // In a single-choice group the option's own choice is ignored here, so choosing another option
    // clears this one. Options with equal text would appear chosen together.
    const isChosen = group && !several ? group.chosen === text : choice.current();
    const choose = () => {
      // A check box toggles, whereas a radio can only be switched on: pressing the chosen one
      // again keeps it.
      const next = several ? !choice.current() : true;
      choice.choose(next);
      if (group && !several) group.choose(text);
      else if (!several) rivals.beat();
      // Several choices report "true" or "false", a single choice its text. With the `formId`
      // "color" and the text "blue", the action gets { color: "blue", value: "blue" }.
      const told = several ? String(next) : text;
      report(onTap, { [formId]: told, value: told }, told);
    };
    // Neither input gets a label, so both are drawn bare and the `label` element around the whole
    // frame makes the content tappable.
    const input = several ? (
      <Checkbox value={isChosen} onPress={choose} disabled={!enabled} testId={self.part('option_select_multiple')} />
    ) : (
      <Radio
        group={group?.name ?? rivals.name}
        checked={isChosen}
        onPress={choose}
        disabled={!enabled}
        testId={self.part('option_select_single')}
      />
    );
    // Overrides win even for a disabled option, because the enabled state only selects between
    // theme values.
    const frame = look({
      minHeight: own?.minHeight ?? style.minHeight,
      padding: own?.padding ?? style.padding,
      gap: style.innerPadding,
      background: own?.backgorund ?? (enabled ? style.backgorund : style.borderColorDisabled),
      borderRadius: own?.borderRadius ?? style[corners[corner]],
      boxShadow: properties.elevation ? (own?.elevation ?? style.elevation) : undefined,
      '--line': own?.borderSize ?? (enabled ? style.borderSize : style.borderSizeDisabled),
      '--line-color': own?.borderColor ?? (enabled ? style.borderColor : style.borderColorDisabled),
      '--chosen-color': own?.borderColorSelected ?? style[chosenColors[sign]],
      '--pressed-line': own?.borderSizeTapping ?? style.borderSizeTapping,
    });
    // For a positive or negative sign the input gets the `unseen` class but stays in the document,
    // since it still handles the taps on the frame.
    return (
      <div
        className={`${properties.shrinkWrap ? '' : css.filled} ${look({ paddingBottom: own?.spacingBottom ?? style.spacingBottom })}`}
        {...self.root}
      >
        {/* biome-ignore lint/a11y/noLabelWithoutControl: it holds a check box or a radio */}
        <label
          className={`${css.option} ${frame}`}
          data-chosen={isChosen || undefined}
          data-testid={self.part('gesture_detector')}
        >
          <span className={sign === 'defaultState' ? css.input : css.unseen}>{input}</span>
          <div
            className={properties.shrinkWrap ? css.narrow : css.wide}
            data-testid={self.part('option_select_content')}
          >
            {child && <NodeView node={child} />}
          </div>
          {sign !== 'defaultState' && (
            <span className={css.sign} data-testid={self.part('option_select_positive')}>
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

/** Options one below the other. */
export const optionSelectGroup = component(OptionSelectGroupDefinition, ({ children, variant, kind }, self) => {
  const choice = useChoice(self, (now) => now.selectedValue);
  // Radios with the same name form one group in the browser; a generated name keeps two groups on
  // a page apart.
  const name = useId();
  const chosen = choice.current();
  // Memoised because a new object would redraw all options that read the context.
  const group = useMemo(
    () => ({
      ...{ name, chosen, sign: kind, several: variant === 'multiple' },
      choose: (value: string) => choice.choose(value),
    }),
    [name, chosen, kind, variant, choice],
  );
  // Each child is given the type "optionSelect", so the list draws it as an option. The memo keeps
  // the copies until the children change.
  const options = useMemo(() => children.map((option) => copy(option, { type: 'optionSelect' })), [children]);
  return (
    <div role={group.several ? 'group' : 'radiogroup'} className={css.group} {...self.root}>
      <GroupContext value={group}>
        <NodeList nodes={options} />
      </GroupContext>
    </div>
  );
});

/**
 * Maps the `corner` property to a theme key: "small" reads `borderRadiusSmall`.
 */
const corners = { small: 'borderRadiusSmall', medium: 'borderRadiusMedium', large: 'borderRadiusLarge' } as const;

/**
 * Maps each sign to the theme key for the border colour of a chosen option. A new sign needs an
 * entry here.
 */
const chosenColors = {
  defaultState: 'borderColorSelected',
  positive: 'borderColorSelectedPositive',
  negative: 'borderColorSelectedNegative',
} as const;
