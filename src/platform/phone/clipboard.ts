/**
 * Writes text to the clipboard, and rejects where the browser offers none.
 */
export async function copyText(text: string): Promise<void> {
  if (!navigator.clipboard) throw new Error('The clipboard needs https.');
  await navigator.clipboard.writeText(text);
}
