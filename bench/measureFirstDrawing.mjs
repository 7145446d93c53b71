const runs = 9;

/**
 * Measures how long the app takes to draw the benchmark `rows` for the first time, compared with the layout of the same
 * HTML. Each measurement needs a new window, because the browser is faster at the second time.
 */
export async function measureFirstDrawing(openPage) {
  const { html, rules } = await draw();
  const pairs = [];
  for (let run = 0; run < runs; run++) {
    const [drawn, written] = await Promise.all([draw(), write()]);
    pairs.push(drawn.taken / written);
  }
  return pairs.sort((a, b) => a - b)[runs >> 1];

  async function draw() {
    const page = await openPage();
    const drawn = await page.evaluate(() => {
      const rows = bench.measureRowsDrawing();
      const made = document.adoptedStyleSheets.flatMap(({ cssRules }) => [...cssRules]);
      return { ...rows, rules: made.map(({ cssText }) => cssText).join('\n') };
    });
    await page.close();
    return drawn;
  }

  async function write() {
    const page = await openPage();
    await page.addStyleTag({ content: rules });
    const taken = await page.evaluate((text) => bench.measureHtmlLayout(text), html);
    await page.close();
    return taken;
  }
}
