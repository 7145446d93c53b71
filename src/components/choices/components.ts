import { checkbox } from './Checkbox';
import { chip } from './Chip';
import { multipleSelectionDropdown } from './MultipleSelectionDropdown';
import { optionSelect } from './OptionSelect';
import { optionSelectGroup } from './optionSelectGroup';
import { rangeSlider } from './RangeSlider';
import { rating } from './Rating';
import { radioGroup } from './radioGroup';
import { segmentedControls } from './SegmentedControls';
import { selectPoc } from './SelectPoc';
import { singleSelectionDropdown } from './SingleSelectionDropdown';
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
