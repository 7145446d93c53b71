const repetitions = 9;

/**
 * Measures how long the app takes to draw the benchmark `rows` for the first time, compared with the layout of the same
 * HTML. Each measurement needs a new window, because the browser is faster at the second time.
 */
export async function measureFirstDrawing(openPage) {
  const { html, styles } = await drawRows(openPage);
  const ratios = [];
  for (let repetition = 0; repetition < repetitions; repetition++) {
    const [app, plainHtml] = await Promise.all([drawRows(openPage), measureHtml(openPage, html, styles)]);
    ratios.push(app.durationMs / plainHtml);
  }
  return ratios.sort((a, b) => a - b)[repetitions >> 1];
}

/** Returns the milliseconds that the app takes, and the HTML and styles that it has created. */
async function drawRows(openPage) {
  const page = await openPage();
  const drawing = await page.evaluate(() => {
    const rows = bench.measureRowsDrawing();
    const rules = document.adoptedStyleSheets.flatMap(({ cssRules }) => [...cssRules]);
    return { ...rows, styles: rules.map(({ cssText }) => cssText).join('\n') };
  });
  await page.close();
  return drawing;
}

async function measureHtml(openPage, html, styles) {
  const page = await openPage();
  await page.addStyleTag({ content: styles });
  const milliseconds = await page.evaluate((text) => bench.measureHtmlLayout(text), html);
  await page.close();
  return milliseconds;
}
