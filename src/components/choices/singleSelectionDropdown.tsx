/*
 * Draws a button that shows the label of the selected option, and a tray that lists the options.
 * `useDropdownField` holds the selection as positions in `options`, so the button, the tray and
 * the request all rely on the same numbering. A tap on an option passes its position to
 * `dropdown.select`, which stores it before it decides whether the action may run. Closing the
 * tray updates the error message.
 */
import { cssClass } from '../../design/cssClass';
import { SingleSelectionDropdownStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { getNodeKey } from '../../engine/nodes/node';
import { integer } from '../../records/codecs';
import { record } from '../../records/record';
import { useTray } from '../overlays/useTray';
import { DropdownOpener } from './DropdownOpener';
import { olderDropdownFields, SingleSelectionDropdownDefinition } from './definitions';
import { LazyTrayList } from './LazyTrayList';
import { olderDropdownRules } from './olderDropdownRules';
import { TrayOption } from './TrayOption';
import { useDropdownField } from './useDropdownField';

/**
 * The spread comes first, so this `selectedIndex` replaces a field of the same name in
 * `olderDropdownFields`.
 */
const SingleSelectionDropdownLegacyProperties = record('SingleSelectionDropdownLegacyProperties', {
  ...olderDropdownFields,
  selectedIndex: integer(),
});

/** A dropdown in which shoppers can select one option. A tap on the dropdown opens a tray with all options. */
export const singleSelectionDropdown = component(
  SingleSelectionDropdownDefinition,
  ({ key, children: options, onItemSelected, onBottomSheetClose, ...properties }, self) => {
    const style = useStyle(SingleSelectionDropdownStyle);
    // Without a `selectedIndex` the initial position is -1. The hook drops positions that have no
    // option, so nothing is selected then.
    const { selectedIndexes, ...dropdown } = useDropdownField(
      self,
      { ...properties, children: options },
      'single',
      (latest) => [{ index: latest.selectedIndex ?? -1 }],
    );
    // A function, so that `onClose` reads the choice at the moment of closing. With no selection
    // it looks up `options[-1]`, which is undefined, and the button shows the placeholder.
    const selectedOption = () => options[selectedIndexes()[0] ?? -1];
    // `||` also skips an empty label, which `??` would keep.
    const tray = useTray(self, {
      list: true,
      label: properties.label || properties.placeholderButtonText,
      onClose() {
        // Runs even if nothing was chosen: from now on a required dropdown without a selection
        // shows `requiredText`.
        dropdown.handleClose();
        if (selectedOption()) onBottomSheetClose?.();
      },
    });
    const padding = properties.styleOverrides?.contentPadding ?? style.contentPadding;
    // A sole option counts as selected, so the button gets no `onPress`. Empty entries are skipped
    // but keep their position: in [A, null, C], a tap on C selects 2, not 1.
    return (
      <>
        <DropdownOpener
          {...properties}
          size={properties.size ?? style.defaultButtonSize}
          error={dropdown.error}
          buttonRef={dropdown.button}
          hasChoice={options.length > 1}
          onPress={options.length === 1 ? undefined : tray.open}
          testId={self.root['data-testid']}
        >
          {selectedOption()?.label ?? properties.placeholderButtonText}
        </DropdownOpener>
        {tray.draw(
          <div className={cssClass({ padding, paddingBottom: 0 })} data-testid={self.partName('list')}>
            <LazyTrayList>
              {options.flatMap((option, index) =>
                option ? (
                  <TrayOption
                    // biome-ignore lint/suspicious/noArrayIndexKey: options are selected by their position
                    key={index}
                    text={option.label}
                    semanticLabel={option.semanticLabel}
                    textOverflow={option.textOverflow}
                    maxLines={style.itemMaxLines}
                    selected={index === selectedIndexes()[0]}
                    last={index === options.length - 1}
                    onChoose={() => dropdown.select([index], onItemSelected, String(index))}
                    testId={getNodeKey(option)}
                  />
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
      record: SingleSelectionDropdownLegacyProperties,
      rules: { ...olderDropdownRules, onItemSelected: { from: 'action', wins: true } },
    },
  },
);
