import { checkbox } from './Checkbox';
import { chip } from './Chip';
import { multipleSelectionDropdown } from './MultipleDropdown';
import { optionSelect, optionSelectGroup } from './OptionSelect';
import { radioGroup } from './Radio';
import { rangeSlider } from './RangeSlider';
import { rating } from './Rating';
import { segmentedControls } from './SegmentedControls';
import { selectPoc } from './SelectPoc';
import { singleSelectionDropdown } from './SingleDropdown';
import { slider } from './Slider';
import { toggle } from './Toggle';

export const components = {
  segmentedControls,
  chip,
  selectPoc,
  slider,
  rangeSlider,
  toggle,
  switch: toggle,
  radioGroup,
  rating,
  checkbox,
  singleSelectionDropdown,
  selectField: singleSelectionDropdown,
  multipleSelectionDropdown,
  multipleSelectField: multipleSelectionDropdown,
  optionSelect,
  optionSelectGroup,
};
