/** Opens the phone's sheet of apps that can take a text. Whoever closes it has shared nothing, which is no failure. */
export async function shareText(text: string): Promise<void> {
  if (!navigator.share) throw new Error("This browser doesn't support sharing.");
  await navigator.share({ text }).catch((error) => {
    if (error.name !== 'AbortError') throw error;
  });
}
