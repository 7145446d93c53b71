/*
 * Gathers the components for choices into one map, keyed by name. Three of them can be reached by
 * a second name as well: `switch` is `toggle`, `selectField` is `singleSelectionDropdown` and
 * `multipleSelectField` is `multipleSelectionDropdown`, so a change to one of these components
 * affects both of its names.
 */
import { checkbox } from './Checkbox';
import { chip } from './chip';
import { multipleSelectionDropdown } from './multipleSelectionDropdown';
import { optionSelect } from './optionSelect';
import { optionSelectGroup } from './optionSelectGroup';
import { radioGroup } from './radioGroup';
import { rangeSlider } from './rangeSlider';
import { rating } from './rating';
import { segmentedControls } from './segmentedControls';
import { selectPoc } from './selectPoc';
import { singleSelectionDropdown } from './singleSelectionDropdown';
import { slider } from './slider';
import { toggle } from './toggle';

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
