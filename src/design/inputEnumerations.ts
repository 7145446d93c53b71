/*
 * Lists the names that input fields, dropdowns, option selectors and calendars can use, built in
 * the same way as those in `enumerations.ts`.
 */
import { oneOf } from '../records/codecs';

export const textInputType = oneOf(
  [
    'url',
    'datetime',
    'emailAddress',
    'multiline',
    'name',
    'number',
    'phone',
    'streetAddress',
    'visiblePassword',
    'text',
  ],
  'PTextInputType',
);
export const textInputAction = oneOf([
  'none',
  'unspecified',
  'done',
  'go',
  'search',
  'send',
  'next',
  'previous',
  'continueAction',
  'join',
  'route',
  'emergencyCall',
  'newline',
]);
export const floatingLabelBehavior = oneOf(['never', 'auto', 'always'], 'FloatingLabelBehavior');
export const inputTextSize = oneOf(['medium', 'large'], 'PInputTextSizes');
/**
 * Runs from large to small, unlike `inputTextSize` and `smallOrMedium`. A higher position means a
 * smaller dropdown here, so a comparison written for those lists gives the opposite result.
 */
export const dropdownSize = oneOf(['large', 'medium', 'small'], 'PDropdownButtonSize');
export const optionSelectKind = oneOf(['defaultState', 'positive', 'negative']);
export const optionSelectVariant = oneOf(['multiple', 'single']);
export const tapTargetSize = oneOf(['padded', 'shrinkWrap'], 'TapTargetSize');
export const calendarVariant = oneOf(['month', 'twoWeek']);
export const eventVariant = oneOf(['state1', 'state2', 'selected']);
export const smallOrMedium = oneOf(['small', 'medium']);
