const times = 9;

/**
 * Measures how much processor time a tap on a plus button, a tap on a heart and a typed letter take at the end of a
 * long list, compared with hand-written HTML. Elapsed time would include the work of other programs.
 */
export async function measureTapsInLongLists(openPage) {
  const lines = [];
  for (const count of [100, 1000, 5000]) {
    const [app, plain] = await sideBySide(['showProductList', 'showPlainHtmlProductList'], (show) =>
      answers(openPage, show, count),
    );
    const ratios = Object.entries(app).map(([name, cost]) => `${name} ${(cost / plain[name]).toFixed(2)}`);
    lines.push(`after ${count} rows: ${ratios.join(', ')}`);
  }
  const [app, plain] = await sideBySide([false, true], (isPlain) => fling(openPage, isPlain));
  return `${lines.join('; ')}; a fling through 1000 rows ${(app / plain).toFixed(2)}`;
}

/** Measures both pages at the same time, so that a busy machine slows both. */
function sideBySide(pages, measure) {
  return Promise.all(pages.map(measure));
}

/** Measures how long it takes to scroll through a long list on a slow phone, where rows or frames may come late. */
async function fling(openPage, isPlain) {
  const page = await openPage();
  await page.evaluate((plain) => bench.showList(plain), isPlain);
  const tools = await page.context().newCDPSession(page);
  await tools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  // The app draws the rest of the list while the shopper looks at the first rows.
  await page.waitForTimeout(2000);
  const taken = await page.evaluate(() => bench.measureScrollToEnd());
  await page.close();
  return taken;
}

async function answers(openPage, show, count) {
  const page = await openPage();
  await page.evaluate(([name, rows]) => bench[name](rows), [show, count]);
  const tools = await page.context().newCDPSession(page);
  await tools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const spent = async () => {
    const { metrics } = await tools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration').value;
  };
  const cost = async (event, act) => {
    const costs = [];
    for (let time = 0; time < times; time++) {
      // Waits until the work that the previous event has caused is done.
      await page.waitForTimeout(100);
      const answer = await page.evaluateHandle((name) => ({ shown: bench.waitForFrameAfter(name) }), event);
      const before = await spent();
      await act();
      await answer.evaluate(({ shown }) => shown);
      costs.push((await spent()) - before);
    }
    return costs.sort((a, b) => a - b)[times >> 1];
  };
  const tap = async (name) => {
    const { x, y, width, height } = await page.getByTestId(name).boundingBox();
    return cost('click', () => page.mouse.click(x + width / 2, y + height / 2));
  };
  const plus = await tap(`amount ${count - 1}_quantifier_plus`);
  const heart = await tap(`heart ${count - 1}`);
  await page.getByTestId('note').locator('input').focus();
  const letter = await cost('input', () => page.keyboard.press('a'));
  await page.close();
  return { plus, heart, letter };
}
