/*
 * Puts elements with generated classes on a real page, so that the browser itself decides which
 * declarations are valid and what they compute to.
 */
import { expect, test } from 'vitest';
import { type CssDeclarations, cssClass } from './cssClass';

function styled(declarations: CssDeclarations): CSSStyleDeclaration {
  const element = document.body.appendChild(document.createElement('div'));
  element.className = cssClass(declarations);
  return getComputedStyle(element);
}

test('plain numbers are pixels where the property takes lengths', () => {
  const style = styled({ width: 24, flexGrow: 2, zIndex: 3, fontWeight: 600, opacity: 0.5, '--size': 32 });
  expect(style).toMatchObject({ width: '24px', flexGrow: '2', zIndex: '3', fontWeight: '600', opacity: '0.5' });
  expect(style.getPropertyValue('--size')).toBe('32px');
});

test('equal declarations share a class, and undefined ones count as left out', () => {
  expect(cssClass({ width: 1, height: undefined })).toBe(cssClass({ width: 1 }));
  expect(cssClass({ width: 1 })).not.toBe(cssClass({ width: 2 }));
  // The number becomes "1px" and the text stays "1", so the lookup must keep both types apart.
  expect(cssClass({ '--count': 1 })).not.toBe(cssClass({ '--count': '1' }));
});

test('lengths are limited, so that the rest of the page stays reachable', () => {
  const height = 1e9;
  // This stays as it is, because a length is only limited at the start of a value or after a
  // space, "(" or ",". Here a "-" comes before the digits.
  const picture = 'url("https://x.example/a-40000px.png")';
  const style = styled({
    height,
    backgroundImage: picture,
    padding: `8px ${height}px 1.5e+21px`,
    width: `min(100%, ${height}px)`,
  });
  expect([style.height, style.backgroundImage, style.padding]).toEqual(['30000px', picture, '8px 30000px 30000px']);
});

test('a value from a document can’t end its declaration', () => {
  // `setProperty` ignores each of these values as a whole, so not even the red is applied.
  const style = styled({ color: 'red; position: fixed', '--text': '1; position: fixed; } body { display: none }' });
  expect(style.position).toBe('static');
  expect(getComputedStyle(document.body).display).toBe('block');
});
