/** So many milliseconds a site has to come. Where there is no page at all, the browser says nothing. */
const patience = 10_000;

/** Goes to another site, in the same tab. It ends when the shopper is back on the page as it was, or still there. */
export function leaveFor(address: string): Promise<void> {
  const isHere = new Promise<void>((resolve) => {
    window.addEventListener('pageshow', ({ persisted }) => persisted && resolve());
    setTimeout(resolve, patience);
  });
  location.assign(address);
  return isHere;
}
