// What shoppers do on the page of the paints, and what has to be right there.
import { setTimeout as wait } from 'node:timers/promises';
import { colours, extras, finishes, mostLitres, priceOf } from './goods.mjs';
import { behind } from './screen.mjs';

const keyOf = (goods, words = '') => Object.keys(goods).find((key) => words.startsWith(goods[key].name));

const wantedExtras = (me) => Object.keys(extras).filter((id) => me.wants[id]?.value);

/** The paint that the screen shows, and what the page has calculated for it. What is in the tray nobody sees, but the shopper knows it. */
async function readPaint(me, withExtras = wantedExtras(me)) {
  const { chosen, numbers, words } = await me.screen();
  return {
    colour: keyOf(colours, chosen.Colour),
    finish: keyOf(finishes, chosen.Finish),
    litres: numbers[0],
    withExtras,
    total: Number(behind(words, 'Total in $')),
  };
}

async function litres(me) {
  for (let taps = 1 + me.dice(3); taps > 0; taps--) {
    const by = me.dice(3) ? 1 : -1;
    const { litres } = await readPaint(me);
    const next = Math.min(mostLitres, Math.max(1, litres + by));
    const sign = me.page.getByRole('button', { name: `${by > 0 ? '+' : '−'} Quantity`, exact: true });
    await me.sets('litres', next, sign, async () => (await readPaint(me)).litres);
  }
}

async function inTray(me, act) {
  const isOpen = async () => 'Roller, $7' in (await me.screen()).boxes;
  if (!(await me.tapWords('Roller and tape')) || !(await me.until(isOpen))) return;
  await wait(500);
  await act();
  await me.closeTray();
  await me.until(async () => !(await isOpen()));
  await wait(400);
}
const boxOf = async (me, id) => (await me.screen()).boxes[`${extras[id].name}, $${extras[id].price}`];
const tools = (me) =>
  inTray(me, async () => {
    for (let taps = 1 + me.dice(3); taps > 0; taps--) {
      const id = me.of(Object.keys(extras));
      await me.sets(id, !(await boxOf(me, id)), me.words(extras[id].name), () => boxOf(me, id));
    }
  });

async function add(me) {
  const paint = await readPaint(me);
  const at = Date.now();
  if (await me.tapWords('Add to cart', 1500)) me.adds.push({ ...paint, at });
  // Only buttons have set them, and the shop has them now: the next page begins with one again.
  me.forget('litres');
  me.note('adds', JSON.stringify(paint));
}

const colour = (me) => {
  const key = me.of(Object.keys(colours));
  return me.sets('colour', key, me.words(colours[key].name), async () => (await readPaint(me)).colour);
};
const finish = (me) => {
  const key = me.of(Object.keys(finishes));
  return me.sets('finish', key, me.words(finishes[key].name), async () => (await readPaint(me)).finish);
};
export const toCart = (me) => me.tap(me.page.getByRole('button', { name: /^Cart/ }));

/** The more often one stands here, the more often it is done. */
export const paintDeeds = [colour, colour, finish, finish, litres, litres, tools, tools, add, add, toCart, toCart];

export async function checkPaint(me) {
  const ticked = [];
  await inTray(me, async () => {
    for (const id of Object.keys(extras)) {
      const isTicked = await boxOf(me, id);
      if (isTicked) ticked.push(id);
      me.compare(id, isTicked);
    }
  });
  const paint = await readPaint(me, ticked);
  for (const about of ['colour', 'finish', 'litres']) me.compare(about, paint[about]);
  if (paint.total !== priceOf(paint)) {
    me.faults.push(`the page says $${paint.total} for ${JSON.stringify(paint)}, which costs $${priceOf(paint)}`);
  }
}
