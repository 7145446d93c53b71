/*
 * Draws every JSON example of the component families twice: once to look for reported problems and
 * accessibility violations, and once to check that it fits a narrow screen with doubled letters.
 */
import axe from 'axe-core';
import { expect, test } from 'vitest';
import { drawNodes } from './testing';

const examples = import.meta.glob<{ body: { type: string }[] }>('./*/examples/*.json', {
  eager: true,
  import: 'default',
});

/** The examples have no page around them, and their colours are the theme's choice. */
const rules = { 'color-contrast': { enabled: false }, region: { enabled: false } };

test.each(Object.entries(examples))('%s draws without a report and can be used by everybody', async (_, { body }) => {
  const drawn = drawNodes(body);
  expect(drawn.problems).toEqual([]);
  const { violations } = await axe.run(drawn.element, { rules });
  // Turned into text so that a failure shows the broken rule and the first element concerned.
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)).toEqual([]);
  drawn.remove();
});

test.each(Object.entries(examples))('%s keeps inside a small screen at large letters', async (_, { body }) => {
  document.documentElement.style.fontSize = '200%';
  const { element, remove } = drawNodes(body, { width: 360 });
  // Content that sticks out at the side would make the scroll width larger than 360.
  await expect.poll(() => element.scrollWidth).toBe(360);
  document.documentElement.style.fontSize = '';
  remove();
});
