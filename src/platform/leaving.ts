/** Goes to another site, in the same tab. It ends when the shopper has come back to the page as it was. */
export function leaveFor(address: string): Promise<void> {
  const isBack = new Promise<void>((resolve) => {
    window.addEventListener('pageshow', ({ persisted }) => persisted && resolve());
  });
  location.assign(address);
  return isBack;
}
