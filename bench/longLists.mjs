const repetitions = 9;

/**
 * Measures inputs at the end of long lists, and scrolling through a long list. Returns a text with the app's times,
 * relative to those of plain HTML. The app and the HTML are always measured at the same time, so that a busy machine
 * slows both.
 */
export async function measureLongListSpeedVersusHtml(openPage) {
  const results = [];
  for (const count of [100, 1000, 5000]) results.push(await compareInputTimes(openPage, count));
  results.push(await compareScrollingTimes(openPage));
  return results.join('; ');
}

/** Returns a text such as "after 100 rows: plus 1.52, heart 1.20, letter 1.08". */
async function compareInputTimes(openPage, count) {
  const [app, html] = await Promise.all([
    measureProductList(openPage, 'renderProductList', count),
    measureProductList(openPage, 'renderHtmlProductList', count),
  ]);
  const ratios = Object.entries(app).map(([name, seconds]) => `${name} ${(seconds / html[name]).toFixed(2)}`);
  return `after ${count} rows: ${ratios.join(', ')}`;
}

async function compareScrollingTimes(openPage) {
  const [appMs, htmlMs] = await Promise.all([
    measureScrollingMs(openPage, 'renderThousandCards'),
    measureScrollingMs(openPage, 'renderThousandHtmlCards'),
  ]);
  return `a fling through 1000 rows ${(appMs / htmlMs).toFixed(2)}`;
}

/**
 * Measures how long it takes to scroll through a long list on a phone with a slow processor. `showFunction` is the name
 * of the function in `lists.tsx` that shows the list.
 */
async function measureScrollingMs(openPage, showFunction) {
  const page = await openPage();
  await page.evaluate((name) => bench[name](), showFunction);
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  // Waits until the app has drawn the rows below the screen. In real use, the app draws them while the shopper looks at
  // the first rows.
  await page.waitForTimeout(2000);
  const milliseconds = await page.evaluate(() => bench.scrollToEndAndMeasureMs());
  await page.close();
  return milliseconds;
}

/**
 * Opens a long product list and scrolls to its end. Returns how many seconds of processor time three inputs take there: a
 * tap on a plus button, a tap on a heart and a typed letter. `showFunction` is the name of the function in
 * `productList.tsx` that shows the list.
 */
async function measureProductList(openPage, showFunction, count) {
  const page = await openPage();
  await page.evaluate(([name, rows]) => bench[name](rows), [showFunction, count]);
  await page.evaluate(() => bench.scrollToEnd());
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const measureTap = async (testId) => {
    const { x, y, width, height } = await page.getByTestId(testId).boundingBox();
    return measureInput(page, devTools, 'click', () => page.mouse.click(x + width / 2, y + height / 2));
  };
  const plus = await measureTap(`amount ${count - 1}_quantifier_plus`);
  const heart = await measureTap(`heart ${count - 1}`);
  await page.getByTestId('note').locator('input').focus();
  const letter = await measureInput(page, devTools, 'input', () => page.keyboard.press('a'));
  await page.close();
  return { plus, heart, letter };
}

/**
 * Returns the median processor time from an input until its result is on the screen, in seconds. Elapsed time would
 * also include the wait for the next frame and the work of other programs.
 */
async function measureInput(page, devTools, event, sendInput) {
  const times = [];
  for (let repetition = 0; repetition < repetitions; repetition++) {
    // Gives the app time to finish the work that the previous input has caused.
    await page.waitForTimeout(100);
    // `evaluateHandle` would wait for a promise, but this promise only resolves after the input below. So the promise
    // is wrapped in an object.
    const result = await page.evaluateHandle((name) => ({ isShown: bench.waitUntilFrameDrawnAfterNext(name) }), event);
    const before = await readProcessorSeconds(devTools);
    await sendInput();
    await result.evaluate(({ isShown }) => isShown);
    times.push((await readProcessorSeconds(devTools)) - before);
  }
  return times.sort((a, b) => a - b)[Math.floor(repetitions / 2)];
}

async function readProcessorSeconds(devTools) {
  const { metrics } = await devTools.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration').value;
}
