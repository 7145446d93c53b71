import { afterAll, beforeAll, expect, test } from 'vitest';
import { storeLocale } from '../platform/settings';
import { testDevice } from '../platform/testing';
import { switchToStoredLanguageOrEnglish } from '../platform/texts/appText';
import { drawNodes } from './testing';

const speak = (language: string) => {
  const device = testDevice();
  storeLocale(device.store, { language, country: undefined });
  return switchToStoredLanguageOrEnglish(device);
};
beforeAll(() => speak('es-CO'));
afterAll(() => speak('en-US'));

const slides = ['a', 'b', 'c'].map((text) => ({ type: 'text', parameters: { text } }));

test.each<[type: string, parameters: object, names: string[]]>([
  ['quantifier', {}, ['− Cantidad', 'Cantidad', '+ Cantidad']],
  ['scrollableQuantifier', {}, ['Cantidad']],
  ['slider', { range: 10, onChanged: {} }, ['0 – 10', '−', '+']],
  ['rangeSlider', { max: 9, initialValue: { start: 2, end: 4 }, onChanged: {} }, ['≥', '≤', '≥', '≤']],
  ['pagination', { size: 3, preposition: 'de' }, ['1 de 3', '2 de 3']],
  ['carousel', { interactionType: 'tap', children: slides }, ['3 / 3', '2 / 3']],
])('a %s without labels in the document has labels for screen readers in the shopper’s language', (...row) => {
  const [type, parameters, names] = row;
  const { element, remove } = drawNodes([{ type, parameters }]);
  const controls = [...element.querySelectorAll('button, input, [role=spinbutton]')];
  expect(controls.map(({ ariaLabel }) => ariaLabel)).toEqual(names);
  remove();
});
