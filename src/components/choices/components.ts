import { undrawn } from '../../engine/nodes/component';
import type { Rule } from '../../engine/nodes/merge';
import { older } from '../older';
import {
  CheckboxDefinition,
  CheckboxLegacyProperties,
  ChipDefinition,
  MultipleSelectionDropdownDefinition,
  MultipleSelectionDropdownLegacyProperties,
  OptionSelectDefinition,
  OptionSelectGroupDefinition,
  RadioGroupDefinition,
  RangeSliderDefinition,
  RatingDefinition,
  RatingLegacyProperties,
  SegmentedControlsDefinition,
  SelectPocDefinition,
  SingleSelectionDropdownDefinition,
  SingleSelectionDropdownLegacyProperties,
  SliderDefinition,
  ToggleDefinition,
  ToggleLegacyProperties,
} from './definitions';

const toggle = undrawn(ToggleDefinition, {
  older: {
    record: ToggleLegacyProperties,
    rules: {
      'styleOverrides.trackColor': { from: 'trackColor', as: older.color, wins: true },
      'styleOverrides.activeColor': { from: 'activeColor', as: older.color, wins: true },
    },
    style: 'if present',
  },
});

const dropdownRules: Readonly<Record<string, Rule>> = {
  placeholderButtonText: { from: 'hintText', as: filled, wins: true },
  label: { from: 'title', as: filled, wins: true },
  requiredText: { from: 'requireText', as: filled, wins: true },
};

const singleSelectionDropdown = undrawn(SingleSelectionDropdownDefinition, {
  older: {
    record: SingleSelectionDropdownLegacyProperties,
    rules: { ...dropdownRules, onItemSelected: { from: 'action', wins: true } },
  },
});

const multipleSelectionDropdown = undrawn(MultipleSelectionDropdownDefinition, {
  older: {
    record: MultipleSelectionDropdownLegacyProperties,
    rules: { ...dropdownRules, onItemsSelected: { from: 'action', wins: true } },
  },
});

export const components = {
  segmentedControls: undrawn(SegmentedControlsDefinition),
  chip: undrawn(ChipDefinition),
  selectPoc: undrawn(SelectPocDefinition),
  slider: undrawn(SliderDefinition),
  rangeSlider: undrawn(RangeSliderDefinition),
  toggle,
  switch: toggle,
  radioGroup: undrawn(RadioGroupDefinition),
  rating: undrawn(RatingDefinition, {
    older: {
      record: RatingLegacyProperties,
      rules: { 'styleOverrides.iconSize': { from: 'iconSize' } },
      style: 'if present',
    },
  }),
  checkbox: undrawn(CheckboxDefinition, {
    older: {
      record: CheckboxLegacyProperties,
      rules: {
        text: { from: 'label.parameters.text', as: older.text },
        'styleOverrides.enabledColor': { from: 'color', as: older.color, wins: true },
      },
    },
  }),
  singleSelectionDropdown,
  selectField: singleSelectionDropdown,
  multipleSelectionDropdown,
  multipleSelectField: multipleSelectionDropdown,
  optionSelect: undrawn(OptionSelectDefinition),
  optionSelectGroup: undrawn(OptionSelectGroupDefinition),
};

function filled(text: string): string | undefined {
  return text || undefined;
}
