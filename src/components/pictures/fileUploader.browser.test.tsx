/*
 * Checks that the error message of the upload box gets a button only if that button has a text.
 */
import { expect, test } from 'vitest';
import { drawNodes } from '../testing';

test.each([
  [{}, ['Choose']],
  [{ errorButtonText: 'Why?' }, ['Why?', 'Choose']],
])('an upload error with %o shows the buttons %o', (more, buttons) => {
  const parameters = { boxText: 'Your invoice', buttonText: 'Choose', hasError: true, errorText: 'Too big', ...more };
  const { element, remove } = drawNodes([{ type: 'fileUploader', parameters }]);
  // The order matters: the error message comes before the upload button.
  expect([...element.querySelectorAll('button')].map(({ textContent }) => textContent)).toEqual(buttons);
  remove();
});
