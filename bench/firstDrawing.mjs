const repetitions = 9;

/**
 * Measures how long the app takes to draw the benchmark `rows` for the first time, relative to plain HTML with the same
 * content. Each measurement needs a new window, because the browser draws faster the second time.
 */
export async function measureRowDrawingRatioToHtml(openPage) {
  const { html, styles } = await drawRows(openPage);
  const ratios = [];
  for (let repetition = 0; repetition < repetitions; repetition++) {
    const [app, plainHtml] = await Promise.all([drawRows(openPage), measureHtml(openPage, html, styles)]);
    ratios.push(app.durationMs / plainHtml);
  }
  return ratios.sort((a, b) => a - b)[Math.floor(repetitions / 2)];
}

/** Returns the app's drawing time in milliseconds, and the HTML and styles that the app has created. */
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
  const milliseconds = await page.evaluate((text) => bench.measureHtmlParseAndLayoutMs(text), html);
  await page.close();
  return milliseconds;
}
