/*
 * Lets shoppers tick several options in a tray and shows the ticked labels on the button. The
 * selection lives in `useChoice`, and the button text, the check boxes and the reported values are
 * all derived from it by way of `places`. A tick first stores the new selection and then reports
 * it; closing the tray ends the interaction.
 */
import { look } from '../../design/look';
import { MultipleSelectionDropdownStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { useTray } from '../overlays/useTray';
import { Checkbox } from './Checkbox';
import { DropdownButton } from './DropdownButton';
import { MultipleSelectionDropdownDefinition, MultipleSelectionDropdownLegacyProperties } from './definitions';
import { dropdownRules } from './dropdownRules';
import { type Picked, placeOf } from './picked';
import { useChoice } from './useChoice';
import { useDropdown } from './useDropdown';

/** A button that shows some of several options. A press on it opens a tray where they are ticked. */
export const multipleSelectionDropdown = component(
  MultipleSelectionDropdownDefinition,
  ({ key, children: options, onItemsSelected, onBottomSheetClose, ...properties }, self) => {
    const style = useStyle(MultipleSelectionDropdownStyle);
    // Initial picks know only their index, while picks made by a tick also carry the option's
    // value. `placeOf` has to cope with both.
    const choice = useChoice(self, ({ selectedIndexes = [] }): readonly Picked[] =>
      selectedIndexes.map((index) => ({ index })),
    );
    // Runs parallel to `options`, so a position in this list is also the place of the option.
    const allValues = options.map(({ value }) => value);
    /** In the order in which they were ticked. */
    const places = () =>
      choice
        .current()
        .map((picked) => placeOf(picked, allValues))
        .filter((place) => options[place]);
    // Gives an empty text when nothing is ticked, which is why the button falls back to the
    // placeholder with `||`.
    const join = (name: 'label' | 'value') =>
      places()
        .map((place) => options[place]?.[name])
        .join(', ');
    // With the places 2 and 0 ticked in that order, `places` is "[2, 0]" and `values` is, for
    // example, "red, blue", without brackets.
    const now = () => ({ places: `[${places().join(', ')}]`, values: join('value') });
    // Here the values do get brackets, as in "[red, blue]". Undefined stands for an empty
    // selection.
    const { button, error, end, tell } = useDropdown(properties, () => {
      if (places().length === 0) return undefined;
      const { places: all, values } = now();
      return { places: all, values: `[${values}]` };
    });
    const tray = useTray({
      list: true,
      label: properties.label || properties.placeholderButtonText,
      // `end` runs before the document's own close action.
      onClose() {
        end();
        onBottomSheetClose?.();
      },
    });
    // Toggles one option. From [2, 0], a tick on 1 gives [2, 0, 1], and a tick on 2 gives [0].
    const tick = (index: number) => {
      const before = places();
      const after = before.includes(index) ? before.filter((place) => place !== index) : [...before, index];
      choice.choose(after.map((place) => ({ index: place, value: allValues[place] })));
      // Must come after `choose`, because `now` and `places` read the current selection again and
      // should report the new one.
      tell(onItemsSelected, now(), JSON.stringify(places()));
    };
    // The list drops its bottom padding below, since each item brings its own.
    const padding = properties.styleOverrides?.contentPadding ?? style.contentPadding;
    return (
      <>
        <DropdownButton
          {...properties}
          error={error}
          buttonRef={button}
          hasChoice={options.length > 1}
          onPress={tray.open}
          testId={self.root['data-testid']}
        >
          {join('label') || properties.placeholderButtonText}
        </DropdownButton>
        {tray.draw(
          <div className={look({ padding, paddingBottom: 0 })} data-testid={self.part('list')}>
            {options.map(({ label, semanticLabel }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the place is what is ticked
              <div key={index} className={look({ paddingBottom: style.itemBottomPadding })}>
                <Checkbox
                  label={label}
                  semanticLabel={semanticLabel}
                  maxLines={style.itemMaxLines}
                  value={places().includes(index)}
                  onPress={() => tick(index)}
                  testId={self.part(`option_${index}`)}
                />
              </div>
            ))}
          </div>,
        )}
      </>
    );
  },
  {
    older: {
      record: MultipleSelectionDropdownLegacyProperties,
      rules: { ...dropdownRules, onItemsSelected: { from: 'action', wins: true } },
    },
  },
);
