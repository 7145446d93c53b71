// What random shoppers do on the page where they mix a paint, and the checks of that page.
import { setTimeout as wait } from 'node:timers/promises';
import { calculatePrice, colours, extras, finishes, maxLitres } from './goods.mjs';
import { findTextAfter } from './screen.mjs';

const keyOf = (goods, words = '') => Object.keys(goods).find((key) => words.startsWith(goods[key].name));

const wantedExtras = (shopper) => Object.keys(extras).filter((id) => shopper.choices[id]?.value);

/**
 * Reads the chosen paint and the calculated total from the screen. The extras are in a closed tray, so by default they
 * are taken from what the shopper has chosen.
 */
async function readPaint(shopper, withExtras = wantedExtras(shopper)) {
  const { chosen, numbers, words } = await shopper.screen();
  return {
    colour: keyOf(colours, chosen.Colour),
    finish: keyOf(finishes, chosen.Finish),
    litres: numbers[0],
    withExtras,
    total: Number(findTextAfter(words, 'Total in $')),
  };
}

async function litres(shopper) {
  for (let taps = 1 + shopper.dice(3); taps > 0; taps--) {
    const by = shopper.dice(3) ? 1 : -1;
    const { litres } = await readPaint(shopper);
    const next = Math.min(maxLitres, Math.max(1, litres + by));
    const sign = shopper.page.getByRole('button', { name: `${by > 0 ? '+' : '−'} Quantity`, exact: true });
    await shopper.tapAndRememberIfShown('litres', next, sign, async () => (await readPaint(shopper)).litres);
  }
}

async function inTray(shopper, act) {
  const isOpen = async () => 'Roller, $7' in (await shopper.screen()).boxes;
  if (!(await shopper.tapText('Roller and tape')) || !(await shopper.waitUntil(isOpen))) return;
  await wait(500);
  await act();
  await shopper.closeTray();
  await shopper.waitUntil(async () => !(await isOpen()));
  await wait(400);
}
const boxOf = async (shopper, id) => (await shopper.screen()).boxes[`${extras[id].name}, $${extras[id].price}`];
const tools = (shopper) =>
  inTray(shopper, async () => {
    for (let taps = 1 + shopper.dice(3); taps > 0; taps--) {
      const id = shopper.pickFrom(Object.keys(extras));
      await shopper.tapAndRememberIfShown(id, !(await boxOf(shopper, id)), shopper.findText(extras[id].name), () =>
        boxOf(shopper, id),
      );
    }
  });

async function add(shopper) {
  const paint = await readPaint(shopper);
  const at = Date.now();
  if (await shopper.tapText('Add to cart', 1500)) shopper.addedPaints.push({ ...paint, at });
  // The number of litres is only stored in the page's state, not in an input. The next page starts with one litre
  // again.
  shopper.forgetChoices('litres');
  shopper.note('adds', JSON.stringify(paint));
}

const colour = (shopper) => {
  const key = shopper.pickFrom(Object.keys(colours));
  return shopper.tapAndRememberIfShown(
    'colour',
    key,
    shopper.findText(colours[key].name),
    async () => (await readPaint(shopper)).colour,
  );
};
const finish = (shopper) => {
  const key = shopper.pickFrom(Object.keys(finishes));
  return shopper.tapAndRememberIfShown(
    'finish',
    key,
    shopper.findText(finishes[key].name),
    async () => (await readPaint(shopper)).finish,
  );
};
export const openCart = (shopper) => shopper.tap(shopper.page.getByRole('button', { name: /^Cart/ }));

/** The shopper picks one of these at random, so the ones that are listed twice are done twice as often. */
export const paintActions = [
  colour,
  colour,
  finish,
  finish,
  litres,
  litres,
  tools,
  tools,
  add,
  add,
  openCart,
  openCart,
];

export async function checkPaintChoicesAndPrice(shopper) {
  const ticked = [];
  await inTray(shopper, async () => {
    for (const id of Object.keys(extras)) {
      const isTicked = await boxOf(shopper, id);
      if (isTicked) ticked.push(id);
      shopper.compareWithChoice(id, isTicked);
    }
  });
  const paint = await readPaint(shopper, ticked);
  for (const about of ['colour', 'finish', 'litres']) shopper.compareWithChoice(about, paint[about]);
  if (paint.total !== calculatePrice(paint)) {
    shopper.faults.push(
      `the page says $${paint.total} for ${JSON.stringify(paint)}, which costs $${calculatePrice(paint)}`,
    );
  }
}
