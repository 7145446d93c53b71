// What shoppers do on the page of the paints, and what has to be right there.
import { setTimeout as wait } from 'node:timers/promises';
import { colours, extras, finishes, mostLitres, priceOf } from './goods.mjs';
import { behind } from './screen.mjs';

const keyOf = (goods, words = '') => Object.keys(goods).find((key) => words.startsWith(goods[key].name));

const wantedExtras = (shopper) => Object.keys(extras).filter((id) => shopper.wants[id]?.value);

/** The paint that the screen shows, and what the page has calculated for it. What is in the tray nobody sees, but the shopper knows it. */
async function readPaint(shopper, withExtras = wantedExtras(shopper)) {
  const { chosen, numbers, words } = await shopper.screen();
  return {
    colour: keyOf(colours, chosen.Colour),
    finish: keyOf(finishes, chosen.Finish),
    litres: numbers[0],
    withExtras,
    total: Number(behind(words, 'Total in $')),
  };
}

async function litres(shopper) {
  for (let taps = 1 + shopper.dice(3); taps > 0; taps--) {
    const by = shopper.dice(3) ? 1 : -1;
    const { litres } = await readPaint(shopper);
    const next = Math.min(mostLitres, Math.max(1, litres + by));
    const sign = shopper.page.getByRole('button', { name: `${by > 0 ? '+' : '−'} Quantity`, exact: true });
    await shopper.sets('litres', next, sign, async () => (await readPaint(shopper)).litres);
  }
}

async function inTray(shopper, act) {
  const isOpen = async () => 'Roller, $7' in (await shopper.screen()).boxes;
  if (!(await shopper.tapWords('Roller and tape')) || !(await shopper.until(isOpen))) return;
  await wait(500);
  await act();
  await shopper.closeTray();
  await shopper.until(async () => !(await isOpen()));
  await wait(400);
}
const boxOf = async (shopper, id) => (await shopper.screen()).boxes[`${extras[id].name}, $${extras[id].price}`];
const tools = (shopper) =>
  inTray(shopper, async () => {
    for (let taps = 1 + shopper.dice(3); taps > 0; taps--) {
      const id = shopper.of(Object.keys(extras));
      await shopper.sets(id, !(await boxOf(shopper, id)), shopper.words(extras[id].name), () => boxOf(shopper, id));
    }
  });

async function add(shopper) {
  const paint = await readPaint(shopper);
  const at = Date.now();
  if (await shopper.tapWords('Add to cart', 1500)) shopper.adds.push({ ...paint, at });
  // Only buttons have set them, and the shop has them now: the next page begins with one again.
  shopper.forget('litres');
  shopper.note('adds', JSON.stringify(paint));
}

const colour = (shopper) => {
  const key = shopper.of(Object.keys(colours));
  return shopper.sets('colour', key, shopper.words(colours[key].name), async () => (await readPaint(shopper)).colour);
};
const finish = (shopper) => {
  const key = shopper.of(Object.keys(finishes));
  return shopper.sets('finish', key, shopper.words(finishes[key].name), async () => (await readPaint(shopper)).finish);
};
export const toCart = (shopper) => shopper.tap(shopper.page.getByRole('button', { name: /^Cart/ }));

/** The more often one stands here, the more often it is done. */
export const paintDeeds = [colour, colour, finish, finish, litres, litres, tools, tools, add, add, toCart, toCart];

export async function checkPaint(shopper) {
  const ticked = [];
  await inTray(shopper, async () => {
    for (const id of Object.keys(extras)) {
      const isTicked = await boxOf(shopper, id);
      if (isTicked) ticked.push(id);
      shopper.compare(id, isTicked);
    }
  });
  const paint = await readPaint(shopper, ticked);
  for (const about of ['colour', 'finish', 'litres']) shopper.compare(about, paint[about]);
  if (paint.total !== priceOf(paint)) {
    shopper.faults.push(`the page says $${paint.total} for ${JSON.stringify(paint)}, which costs $${priceOf(paint)}`);
  }
}
