/** The processor time that a frame may take where the processor is four times slower, in microseconds. */
const budget = 1_000_000 / 60 / 4;
const flings = 2;
const frames = 100;

/**
 * The shares of late frames while a list of 1,000 cards flies by, drawn by the app and as plain HTML. Late is a frame
 * for which the page computes longer than it may on a slow phone. That is told by the processor time, since a clock
 * would also count what others do on a busy machine.
 */
export async function lateFrames(browser, openPage) {
  const pages = [];
  for (const isPlain of [false, true]) {
    const page = await openPage();
    await page.evaluate((plain) => bench.showList(plain), isPlain);
    pages.push({ page, late: 0 });
  }
  for (let round = 0; round < flings; round++) {
    for (const shown of pages) shown.late += (await costs(browser, shown.page)).filter((cost) => cost > budget).length;
  }
  for (const { page } of pages) await page.close();
  const [app, plain] = pages.map(({ late }) => `${((100 * late) / flings / frames).toFixed(1)} %`);
  return `${app} late frames, plain HTML ${plain}`;
}

/** What each frame of a fling costs, with all that the page does until the next one. */
async function costs(browser, page) {
  await browser.startTracing(page, { categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'] });
  await page.evaluate((count) => bench.fling(count), frames);
  const { traceEvents } = JSON.parse(await browser.stopTracing());
  const starts = traceEvents.filter(({ name }) => name === 'FireAnimationFrame').sort((a, b) => a.ts - b.ts);
  const { pid, tid } = starts[0];
  const work = traceEvents.filter((event) => event.pid === pid && event.tid === tid && counts[event.name]);
  return starts.map(({ ts }, index) => {
    const end = starts[index + 1]?.ts ?? Number.POSITIVE_INFINITY;
    const own = work.filter((event) => event.ts >= ts && event.ts < end);
    return own.reduce((sum, { name, tdur }) => sum + counts[name] * tdur, 0);
  });
}

/** All that the page does, but for the mouse: the browser looks for it after each frame, and phones have none. */
const counts = { RunTask: 1, HitTest: -1 };
