// What random shoppers do on the page where they mix a paint, and the checks of that page.
import { setTimeout as wait } from 'node:timers/promises';
import { calculatePrice, colours, extras, finishes, maxLitres } from './goods.mjs';
import { findTextAfter } from './screen.mjs';

/** Returns the key of the product that a label on the screen describes. */
const findKeyByLabel = (products, label = '') =>
  Object.keys(products).find((key) => label.startsWith(products[key].name));

const findChosenExtras = (shopper) => Object.keys(extras).filter((id) => shopper.choices[id]?.value);

/**
 * Reads the chosen paint and the calculated total from the screen. The extras are in a closed tray, so by default they
 * are taken from what the shopper has chosen.
 */
async function readPaint(shopper, withExtras = findChosenExtras(shopper)) {
  const { chosen, numbers, words } = await shopper.screen();
  return {
    colour: findKeyByLabel(colours, chosen.Colour),
    finish: findKeyByLabel(finishes, chosen.Finish),
    litres: numbers[0],
    withExtras,
    total: Number(findTextAfter(words, 'Total in $')),
  };
}

async function changeLitres(shopper) {
  const readLitres = async () => (await readPaint(shopper)).litres;
  for (let taps = 1 + shopper.randomBelow(3); taps > 0; taps--) {
    const step = shopper.randomBelow(3) ? 1 : -1;
    const nextLitres = Math.min(maxLitres, Math.max(1, (await readLitres()) + step));
    const button = shopper.page.getByRole('button', { name: `${step > 0 ? '+' : '−'} Quantity`, exact: true });
    await shopper.tapAndRememberIfShown('litres', nextLitres, button, readLitres);
  }
}

/** Opens the tray with the extras, calls `act`, and closes the tray. Does nothing if the tray doesn't open. */
async function doInTray(shopper, act) {
  const isOpen = async () => 'Roller, $7' in (await shopper.screen()).boxes;
  if (!(await shopper.tapText('Roller and tape')) || !(await shopper.waitUntil(isOpen))) return;
  await wait(500);
  await act();
  await shopper.closeTray();
  await shopper.waitUntil(async () => !(await isOpen()));
  await wait(400);
}

async function isExtraTicked(shopper, id) {
  const { name, price } = extras[id];
  return (await shopper.screen()).boxes[`${name}, $${price}`];
}

const changeExtras = (shopper) =>
  doInTray(shopper, async () => {
    for (let taps = 1 + shopper.randomBelow(3); taps > 0; taps--) {
      const id = shopper.pickFrom(Object.keys(extras));
      const isTicked = await isExtraTicked(shopper, id);
      const checkbox = shopper.findText(extras[id].name);
      await shopper.tapAndRememberIfShown(id, !isTicked, checkbox, () => isExtraTicked(shopper, id));
    }
  });

async function addToCart(shopper) {
  const paint = await readPaint(shopper);
  const at = Date.now();
  if (await shopper.tapText('Add to cart', 1500)) shopper.addedPaints.push({ ...paint, at });
  // The number of litres is only stored in the page's state, not in an input. The next page starts with one litre
  // again.
  shopper.forgetChoices('litres');
  shopper.note('adds', JSON.stringify(paint));
}

function chooseColour(shopper) {
  const colour = shopper.pickFrom(Object.keys(colours));
  const readColour = async () => (await readPaint(shopper)).colour;
  return shopper.tapAndRememberIfShown('colour', colour, shopper.findText(colours[colour].name), readColour);
}

function chooseFinish(shopper) {
  const finish = shopper.pickFrom(Object.keys(finishes));
  const readFinish = async () => (await readPaint(shopper)).finish;
  return shopper.tapAndRememberIfShown('finish', finish, shopper.findText(finishes[finish].name), readFinish);
}

export const openCart = (shopper) => shopper.tap(shopper.page.getByRole('button', { name: /^Cart/ }));

/** The shopper picks one of these actions at random. Actions that are listed several times are picked more often. */
export const paintActions = [
  chooseColour,
  chooseColour,
  chooseFinish,
  chooseFinish,
  changeLitres,
  changeLitres,
  changeExtras,
  changeExtras,
  addToCart,
  addToCart,
  openCart,
  openCart,
];

export async function checkPaintChoicesAndPrice(shopper) {
  const tickedExtras = [];
  await doInTray(shopper, async () => {
    for (const id of Object.keys(extras)) {
      const isTicked = await isExtraTicked(shopper, id);
      if (isTicked) tickedExtras.push(id);
      shopper.compareWithChoice(id, isTicked);
    }
  });
  const paint = await readPaint(shopper, tickedExtras);
  for (const name of ['colour', 'finish', 'litres']) shopper.compareWithChoice(name, paint[name]);
  if (paint.total !== calculatePrice(paint)) {
    shopper.faults.push(
      `the page says $${paint.total} for ${JSON.stringify(paint)}, which costs $${calculatePrice(paint)}`,
    );
  }
}
