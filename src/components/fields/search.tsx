import { type ReactNode, useId, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { smallOrLarge, textOverflow } from '../../design/enumerations';
import { toTextScaledLength } from '../../design/fontScale';
import { SearchStyle } from '../../design/styles/inputs';
import { useStyle } from '../../design/ThemeScope';
import { fontFamily } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { bound, knownNameOf } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { Resolved, Trigger } from '../../engine/nodes/resolveProperties';
import { appText } from '../../platform/texts/appText';
import { listWithGapsOf, mapOf, required, text } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { convertOlder } from '../convertOlder';
import { Icon, IconDefinition } from '../pictures/Icon';
import { useDelayedSendThroughOutbox } from '../useDelayedSendThroughOutbox';
import { useInput } from '../useInput';
import { TextFieldProperties } from './definitions';
import { FieldBox } from './FieldBox';
import { controlAttributes, FieldFrame } from './FieldFrame';
import { isEnterOutsideSuggestions } from './keyboard';
import css from './search.module.css';
import { useFieldInFormRequestsAndState } from './useFieldInFormRequestsAndState';

/** A category that shoppers can search in, such as "Products" or "Shops". */
const SearchOption = record('SearchOption', {
  /** The text that shoppers read. */
  label: required(bound.text()),
  /** Required, but has no effect: the backend receives the position of the selected option instead. */
  value: required(bound.name()),
  /** Has no effect. */
  prefixIcon: nested(IconDefinition)(),
  /** Has no effect. */
  extra: mapOf(text)(),
  /** The name of the whole list of options for screen readers. Only the `semanticLabel` of the first option is used. */
  semanticLabel: bound.text(),
  /** Has no effect. */
  key: text(),
  /** Has no effect. */
  textOverflow: knownNameOf(textOverflow)(),
});

const SearchStyleOverrides = record('SearchStyleOverrides', {
  /** In pixels. */
  fontSize: bound.real(),
  /** Has no effect. */
  lineHeight: bound.real(),
  /**
   * The space after the text, in pixels. Despite its name, this property sets the right side in languages such as
   * English.
   */
  spaceLeft: bound.real(),
  /**
   * The space before the text, in pixels. Despite its name, this property sets the left side in languages such as
   * English.
   */
  spaceRight: bound.real(),
  /** In pixels. */
  height: bound.real(),
  /** The space above and below the text, in pixels. */
  paddingY: bound.real(),
  fontFamily: bound.oneOf(fontFamily)(),
  /** How long to wait after the last key before `onChanged` runs, in milliseconds. */
  debounceTimerMs: bound.integer(),
});

const SearchDefinition = record('SearchDefinition', {
  ...header,
  /** A second name under which the search text is sent. The backend also receives the search text as `searchString`. */
  formId: bound.text(''),
  /** The initial text. */
  text: bound.text(),
  size: bound.oneOf(smallOrLarge)('large'),
  /** If true, shoppers can't change the text. */
  disabled: bound.boolean(false),
  /** An error message above the field. */
  errorText: bound.text(),
  /** A text that is shown while the field is empty. */
  hintText: bound.text(),
  /** Has no effect. Use `onSubmitted`. */
  onSaved: action(),
  /** The action that runs shortly after the shopper has stopped typing. */
  onChanged: action(),
  /** The action that runs when the shopper clears the field with its "x" button. */
  onClear: action(),
  /**
   * The action that runs when another option is selected. The backend receives the position of the option as
   * `selectedItem`, counted from 0.
   */
  onItemSelected: action(),
  /** The action that runs when the shopper presses Enter, or submits the form that contains the field. */
  onSubmitted: action(),
  /** The action that runs when the shopper enters or leaves the field. */
  onFocusChange: action(),
  /**
   * The categories that shoppers can search in, such as "Products" and "Shops". The list of categories is at the start
   * of the search field, in front of the text.
   */
  options: listWithGapsOf(SearchOption)(),
  styleOverrides: nested(SearchStyleOverrides)(),
  /** If false, emojis are removed while the shopper types, and so are some special characters, such as "€" and "™". */
  allowEmoji: bound.boolean(false),
});

type Properties = Resolved<RecordOf<typeof SearchDefinition>>;

/** A search field that searches while the shopper types. */
export const search = component(
  SearchDefinition,
  (properties, self) => {
    const { disabled, hintText, styleOverrides: overrides } = properties;
    const style = useStyle(SearchStyle, overrides);
    const id = useId();
    const { textField, submit, clear } = useDebouncedSearch(properties, self);
    const hasText = useSyncExternalStore(textField.subscribe, () => textField.current() !== '');
    const isRefused = useSyncExternalStore(textField.value.subscribe, textField.value.isRefused);
    const error = properties.errorText ?? (isRefused ? appText('refusedMessage') : undefined);
    const { errorLabelStyle: errorStyle, prefixIconWidgetStyle: searchIcon, suffixIconWidgetStyle: clearIcon } = style;
    const { size } = properties;
    return (
      <FieldFrame
        id={id}
        error={error}
        textStyles={{
          error: { fontFamily: style.fontFamily, fontSize: errorStyle.fontSize, fontWeight: errorStyle.fontWeight },
          errorColor: errorStyle.color,
          errorIcon: {
            name: errorStyle.icon,
            family: errorStyle.iconFontFamily,
            size: errorStyle.iconSize,
            color: errorStyle.iconCollor,
          },
          iconGap: errorStyle.spacing,
          gap: errorStyle.padding,
        }}
        testId={self.root['data-testid']}
      >
        <FieldBox
          borderColors={{
            normal: 'qx-color-interface-surface-clear',
            focused: 'qx-color-interface-surface-clear',
            error: style.errorBorderColor,
          }}
          styles={{
            minHeight: overrides?.height ?? style[`${size}Height`],
            '--pad-top': overrides?.paddingY ?? style[`${size}PaddingY`],
            '--pad-bottom': overrides?.paddingY ?? style[`${size}PaddingY`],
            '--pad-start': overrides?.spaceRight ?? style[`${size}SpaceRight`],
            '--pad-end': overrides?.spaceLeft ?? style[`${size}SpaceLeft`],
            borderWidth: style.borderWidth,
            borderRadius: style.borderRadius,
            background: style.fillColor,
            color: style.fontColor,
            fontFamily: style.fontFamily,
            fontSize:
              overrides?.fontSize === undefined ? style[`${size}FontSize`] : toTextScaledLength(overrides.fontSize),
            fontWeight: style.fontWeight,
            wordSpacing: style.wordSpacing,
            '--placeholder': style.hintColor,
          }}
        >
          {properties.options && (
            <SearchCategorySelect
              options={properties.options}
              onItemSelected={properties.onItemSelected}
              disabled={disabled}
              self={self}
            />
          )}
          <label htmlFor={id} className={`${css.icon} ${cssClass({ marginInlineEnd: searchIcon.paddingRight })}`}>
            <Icon
              name={searchIcon.icon}
              family={searchIcon.iconFontFamily}
              color={hasText ? searchIcon.iconCollorFilled : searchIcon.iconCollor}
              testId={self.partName('icon')}
            />
          </label>
          <input
            {...controlAttributes(id, { error })}
            ref={textField.attach}
            type="search"
            enterKeyHint="search"
            name={properties.formId || undefined}
            placeholder={hintText}
            aria-label={hintText || searchIcon.icon}
            autoComplete="off"
            readOnly={disabled}
            onKeyDown={(event) => {
              if (isEnterOutsideSuggestions(event)) submit();
            }}
            data-testid={self.partName('textField')}
          />
          {hasText && (
            <IconButton
              icon={{ name: clearIcon.icon, family: clearIcon.iconFontFamily }}
              variant={clearIcon.variant}
              size={clearIcon.size}
              label={appText('dismiss')}
              onTap={disabled ? undefined : clear}
              testId={self.partName('suffix_icon')}
            />
          )}
        </FieldBox>
      </FieldFrame>
    );
  },
  { older: { record: TextFieldProperties, rules: { disabled: { from: 'enabled', as: convertOlder.negate } } } },
);

/**
 * Runs the search when the shopper stops typing, or presses Enter. `onChanged` is the document's action that searches
 * for the text in the field.
 */
function useDebouncedSearch(properties: Properties, self: Self<Properties>) {
  const { inputValues } = useNodeScope();
  const { debounceDurationMs } = useStyle(SearchStyle);
  const { formId, onChanged, onSubmitted, onClear } = properties;
  const textField = useFieldInFormRequestsAndState(self, {
    initialTextProperty: 'text',
    toRequestValues: (text) => ({ searchString: text, [formId]: text }),
    allowEmoji: properties.allowEmoji,
    onTyped: () => scheduleSearch(),
    onSaved: () => runWithText(onSubmitted, { isFromForm: true }),
    onFocusChange: (hasFocus) => properties.onFocusChange?.(undefined, String(hasFocus)),
  });
  const debouncedSearch = useDelayedSendThroughOutbox(() => runWithText(onChanged));

  /** Searches when the shopper pauses. Each further letter restarts the pause. */
  function scheduleSearch(): void {
    debouncedSearch.schedule(properties.styleOverrides?.debounceTimerMs ?? debounceDurationMs, textField.value.edit);
  }
  function runWithText(action: Trigger | undefined, more?: Parameters<Trigger>[2]): void {
    textField.value.run(action, textField.current(), undefined, more);
  }
  /**
   * Called on Enter. Runs `onSubmitted` if it is set and the field isn't empty. Otherwise searches at once, without
   * waiting until the shopper stops typing.
   */
  function submit(): void {
    const wasScheduled = debouncedSearch.cancel();
    if (onSubmitted && textField.current() !== '') runWithText(onSubmitted);
    // Don't search for the same text again, unless the first search failed.
    else if (wasScheduled || textField.value.isRefused()) runWithText(onChanged);
    textField.element?.blur();
  }
  /**
   * Called when the shopper taps the "x" button. Runs `onClear` and then, after a pause, searches with an empty text.
   */
  function clear(): void {
    debouncedSearch.cancel();
    textField.element?.focus();
    textField.clearTextAndDelayNewError();
    // Remove the search text from the request of `onClear`. Otherwise, the request would contain an empty text.
    inputValues.stopSending('searchString');
    onClear?.();
    scheduleSearch();
  }
  return { textField, submit, clear };
}

interface SearchCategorySelectProps extends Pick<Properties, 'onItemSelected' | 'disabled'> {
  readonly options: NonNullable<Properties['options']>;
  readonly self: Self;
}

/**
 * A list of the categories to search in, such as "Products" and "Shops". The list is a `<select>`, so that the phone
 * shows its own menu.
 */
function SearchCategorySelect({ options, disabled, onItemSelected, self }: SearchCategorySelectProps): ReactNode {
  const readInitialIndex = () => 0;
  const toRequestValues = (index: number) => ({ selectedItem: String(index) });
  // The search text is already stored under the `stableId` of the component, so the selected category needs an id of
  // its own.
  const stableId = self.stableId && `${self.stableId} options`;
  const selection = useInput(self, readInitialIndex, toRequestValues, stableId);
  const { searchFeldOptionsWidgetStyle: style } = useStyle(SearchStyle);
  // Documents have no label for the whole list, so the first option provides it.
  const label = options[0]?.semanticLabel ?? options[0]?.label;
  return (
    <div className={`${css.options} ${cssClass({ maxWidth: style.width })}`}>
      <select
        disabled={disabled}
        aria-label={label}
        value={selection.current()}
        onChange={({ target }) => {
          selection.set(Number(target.value));
          selection.run(onItemSelected, target.value);
        }}
        data-testid={self.partName('single_selection_dropdown')}
      >
        {options.map(
          (option, index) =>
            option && (
              <option key={option.key ?? `${option.value} ${index}`} value={index}>
                {option.label}
              </option>
            ),
        )}
      </select>
      <Icon name="chevron_down" size="tiny" />
    </div>
  );
}
