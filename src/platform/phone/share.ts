/** Opens the phone's share sheet. Closing the sheet without choosing an app is no error. */
export async function shareTextOrThrow(text: string): Promise<void> {
  if (!navigator.share) throw new Error("This browser doesn't support sharing.");
  await navigator.share({ text }).catch((error) => {
    if (error.name !== 'AbortError') throw error;
  });
}
