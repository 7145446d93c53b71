/*
 * Compares the time an opening tray needs with the time of an empty dialog in the same document.
 * The app opens on a page whose only node is the tray; both measuring functions then go to
 * `compareTimes`, and its result is returned once the dialog and the app are gone.
 */
import { openApp } from './app';
import { compareTimes, forceLayout, measureDurationMs, waitForElement } from './measure';

const choice = (text: string) => ({ type: 'listItem', parameters: { text, onPressed: { url: '/sort' } } });
const choices = ['Our choice', 'Cheapest first', 'Dearest first', 'Newest first'].map(choice);
const tray = {
  type: 'tray',
  key: 'sort',
  parameters: { child: choice('Sort by'), content: { type: 'column', parameters: { children: choices } } },
};

/** Measures the time from a tap to the first frame of an opening tray, relative to opening an empty dialog. */
export async function measureTrayToDialogOpeningTimeRatio(): Promise<number> {
  const { app, element, close } = await openApp({ '/start': [tray] }, '/start');
  const opener = await waitForElement(element, '[data-testid="sort"]');
  // `showModal` throws on a dialog outside the document, so it is attached before the first
  // measurement.
  const dialog = document.body.appendChild(document.createElement('dialog'));
  const measureTray = async () => {
    const start = performance.now();
    opener.click();
    forceLayout(await waitForElement(element, 'dialog[open]'));
    const durationMs = performance.now() - start;
    app.navigation.closeTop();
    // Waits outside the measured time until the tray is gone. Otherwise the next run would find
    // the old `dialog[open]` at once and measure too little.
    while (element.querySelector('dialog[open]')) await new Promise((resolve) => setTimeout(resolve, 20));
    return durationMs;
  };
  const measureEmptyDialog = () => {
    const durationMs = measureDurationMs(() => {
      dialog.showModal();
      forceLayout(dialog);
    });
    dialog.close();
    return durationMs;
  };
  const result = await compareTimes(measureTray, measureEmptyDialog);
  dialog.remove();
  close();
  return result;
}
