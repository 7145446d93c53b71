/*
 * Checks in a real browser what `look` makes of numbers, equal declarations and hostile text,
 * because the results come from the browser's own CSS parser.
 */
import { expect, test } from 'vitest';
import { type Declarations, look } from './look';

/**
 * The element has to be in the page, because a detached one has no computed style.
 */
function styled(declarations: Declarations): CSSStyleDeclaration {
  const element = document.body.appendChild(document.createElement('div'));
  element.className = look(declarations);
  return getComputedStyle(element);
}

test('plain numbers are pixels where the property takes lengths', () => {
  const style = styled({ width: 24, flexGrow: 2, zIndex: 3, fontWeight: 600, opacity: 0.5, '--size': 32 });
  expect(style).toMatchObject({ width: '24px', flexGrow: '2', zIndex: '3', fontWeight: '600', opacity: '0.5' });
  expect(style.getPropertyValue('--size')).toBe('32px');
});

test('equal declarations share a class, and undefined ones count as left out', () => {
  expect(look({ width: 1, height: undefined })).toBe(look({ width: 1 }));
  expect(look({ width: 1 })).not.toBe(look({ width: 2 }));
  // The number becomes `1px` and the text stays `1`, so they can't share a rule.
  expect(look({ '--count': 1 })).not.toBe(look({ '--count': '1' }));
});

test('a value from a document can’t end its declaration', () => {
  const style = styled({ color: 'red; position: fixed', '--text': '1; position: fixed; } body { display: none }' });
  expect(style.position).toBe('static');
  expect(getComputedStyle(document.body).display).toBe('block');
});
