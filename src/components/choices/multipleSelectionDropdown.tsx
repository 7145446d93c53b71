import { cssClass } from '../../design/cssClass';
import { dropdownSize } from '../../design/inputEnumerations';
import { MultipleSelectionDropdownStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { integer, listOf, listWithGapsOf, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { useTray } from '../overlays/useTray';
import { IconDefinition } from '../pictures/Icon';
import { Checkbox } from './Checkbox';
import { DropdownOpener } from './DropdownOpener';
import { DropdownOption, DropdownStyleOverrides, olderDropdownFields } from './definitions';
import { LazyTrayList } from './LazyTrayList';
import { olderDropdownRules } from './olderDropdownRules';
import { useDropdownField } from './useDropdownField';

const MultipleSelectionDropdownDefinition = record('MultipleSelectionDropdownDefinition', {
  ...header,
  /** The name under which the values of all selected options are sent to the backend, as one text: "[nuts, milk]". */
  formId: text(''),
  /** The text that is shown while nothing is selected. */
  placeholderButtonText: bound.text(),
  /** The positions of the options that are initially selected, counted from 0. */
  selectedIndexes: bound.integers(),
  /** The options. */
  children: listWithGapsOf(DropdownOption)([]),
  /** A label above the dropdown. It is only shown if `formVariant` is true. */
  label: bound.text(''),
  size: bound.oneOf(dropdownSize)('medium'),
  /** If false, shoppers can't open the dropdown. */
  enabled: bound.boolean(true),
  /** Whether at least one option must be selected. */
  required: bound.boolean(false),
  /** The error message if `required` is true and nothing is selected. */
  requiredText: bound.text(),
  /** An error message from the backend. The message disappears once the shopper has opened and closed the dropdown. */
  errorText: bound.text(),
  /**
   * The action that runs whenever an option is selected or deselected. On a page with a "form", the action only runs if
   * its parameters contain "Galvor:sendEvent": "true".
   */
  onItemsSelected: action(),
  /** The action that runs when the list of options closes. */
  onBottomSheetClose: action(),
  /** An icon before the text. */
  buttonPrefixIcon: nested(IconDefinition)(),
  /** In pixels. Default: the full width. */
  width: bound.real(),
  /** If true, the dropdown looks like a form field, with a label above it. If false, it looks like a button. */
  formVariant: bound.boolean(false),
  styleOverrides: nested(DropdownStyleOverrides)(),
});

const MultipleSelectionDropdownLegacyProperties = record('MultipleSelectionDropdownLegacyProperties', {
  ...olderDropdownFields,
  selectedIndexes: listOf(integer)([]),
});

/**
 * A dropdown in which shoppers can select several options. A tap on the dropdown opens a tray with a check box for each
 * option.
 */
export const multipleSelectionDropdown = component(
  MultipleSelectionDropdownDefinition,
  ({ key, children: options, onItemsSelected, onBottomSheetClose, ...properties }, self) => {
    const style = useStyle(MultipleSelectionDropdownStyle);
    // `selectedIndexes` has the order in which the shopper checked the options, not the order of the list.
    const { selectedIndexes, ...dropdown } = useDropdownField(
      self,
      { ...properties, children: options },
      'multiple',
      (latest) => (latest.selectedIndexes ?? []).map((index) => ({ index })),
    );
    const tray = useTray(self, {
      list: true,
      label: properties.label || properties.placeholderButtonText,
      onClose() {
        dropdown.handleClose();
        onBottomSheetClose?.();
      },
    });
    const toggle = (index: number) => {
      const before = selectedIndexes();
      const next = before.includes(index) ? before.filter((position) => position !== index) : [...before, index];
      dropdown.select(next, onItemsSelected, JSON.stringify(next), { layer: tray.layer });
    };
    const padding = properties.styleOverrides?.contentPadding ?? style.contentPadding;
    return (
      <>
        <DropdownOpener
          {...properties}
          error={dropdown.error}
          buttonRef={dropdown.button}
          hasChoice={options.length > 1}
          onPress={tray.open}
          testId={self.root['data-testid']}
        >
          {selectedIndexes()
            .map((position) => options[position]?.label)
            .join(', ') || properties.placeholderButtonText}
        </DropdownOpener>
        {tray.draw(
          <div className={cssClass({ padding, paddingBottom: 0 })} data-testid={self.partName('list')}>
            <LazyTrayList>
              {options.flatMap((option, index) =>
                option ? (
                  // biome-ignore lint/suspicious/noArrayIndexKey: options are selected by their position
                  <div key={index} className={cssClass({ paddingBottom: style.itemBottomPadding })}>
                    <Checkbox
                      label={option.label}
                      semanticLabel={option.semanticLabel}
                      maxLines={style.itemMaxLines}
                      value={selectedIndexes().includes(index)}
                      onPress={() => toggle(index)}
                      testId={self.partName(`option_${index}`)}
                    />
                  </div>
                ) : (
                  []
                ),
              )}
            </LazyTrayList>
          </div>,
        )}
      </>
    );
  },
  {
    older: {
      record: MultipleSelectionDropdownLegacyProperties,
      rules: { ...olderDropdownRules, onItemsSelected: { from: 'action', wins: true } },
    },
  },
);
