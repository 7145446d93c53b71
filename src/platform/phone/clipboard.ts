export async function copyText(text: string): Promise<void> {
  if (!navigator.clipboard) throw new Error('Over plain http the browser copies nothing.');
  await navigator.clipboard.writeText(text);
}
