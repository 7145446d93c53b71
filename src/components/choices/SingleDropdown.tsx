/*
 * Connects a button, a tray of options and the stored choice. The choice is turned into a place in
 * the current list on every read, so the button's text, the mark in the tray and the value for the
 * form agree even after the list has changed. A tap on an option stores the choice, reports it and
 * then closes the tray.
 */
import { look } from '../../design/look';
import { SingleSelectionDropdownStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { keyText } from '../../engine/nodes/node';
import { useTray } from '../overlays/useTray';
import { DropdownButton } from './DropdownButton';
import { SingleSelectionDropdownDefinition, SingleSelectionDropdownLegacyProperties } from './definitions';
import { dropdownRules } from './dropdownRules';
import { type Picked, placeOf } from './picked';
import { TrayOption } from './TrayOption';
import { useChoice } from './useChoice';
import { useDropdown } from './useDropdown';

/** A button that shows one of several options. A press on it opens a tray with all of them. */
export const singleSelectionDropdown = component(
  SingleSelectionDropdownDefinition,
  ({ key, children: options, onItemSelected, onBottomSheetClose, ...properties }, self) => {
    const style = useStyle(SingleSelectionDropdownStyle);
    // The document supplies only an index, while a tap also stores the option's value. Without an
    // index, -1 stands for no selection.
    const choice = useChoice(self, ({ selectedIndex: index = -1 }): Picked => ({ index }));
    const values = options.map(({ value }) => value);
    // Nobody has to choose the only option.
    const place = () => (options.length === 1 ? 0 : placeOf(choice.current(), values));
    // A place of -1 gives undefined, which callers take as "nothing chosen": the button then shows
    // the placeholder.
    const chosen = () => options[place()];
    const { button, error, end, tell } = useDropdown(properties, () => {
      const option = chosen();
      return option && { places: String(place()), values: option.value };
    });
    const tray = useTray({
      list: true,
      label: properties.label || properties.placeholderButtonText,
      // Runs after `choose` when a tap on an option closes the tray, so even a first selection
      // counts here. If the shopper closes the tray with nothing selected, `onBottomSheetClose`
      // doesn't run.
      onClose() {
        end();
        if (chosen()) onBottomSheetClose?.();
      },
    });
    const choose = (index: number, value: string) => {
      // The value is stored with the index so that the option can be found again if it moves: "b"
      // at place 1 is still selected when the first option disappears and "b" is at place 0.
      choice.choose({ index, value });
      tell(onItemSelected, { places: String(index), values: value }, String(index));
    };
    const padding = properties.styleOverrides?.contentPadding ?? style.contentPadding;
    // A single option counts as chosen already, so its button gets no press handler and the tray
    // stays closed.
    return (
      <>
        <DropdownButton
          {...properties}
          size={properties.size ?? style.defaultButtonSize}
          error={error}
          buttonRef={button}
          hasChoice={options.length > 1}
          onPress={options.length === 1 ? undefined : tray.open}
          testId={self.root['data-testid']}
        >
          {chosen()?.label ?? properties.placeholderButtonText}
        </DropdownButton>
        {tray.draw(
          <div className={look({ padding, paddingBottom: 0 })} data-testid={self.part('list')}>
            {options.map(({ label, value, ...option }, index) => (
              <TrayOption
                // biome-ignore lint/suspicious/noArrayIndexKey: the place is what is chosen
                key={index}
                text={label}
                semanticLabel={option.semanticLabel}
                textOverflow={option.textOverflow}
                selected={index === place()}
                last={index === options.length - 1}
                onChoose={() => choose(index, value)}
                testId={keyText(option)}
              />
            ))}
          </div>,
        )}
      </>
    );
  },
  {
    older: {
      record: SingleSelectionDropdownLegacyProperties,
      rules: { ...dropdownRules, onItemSelected: { from: 'action', wins: true } },
    },
  },
);
