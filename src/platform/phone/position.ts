export interface Position {
  readonly latitude: number;
  readonly longitude: number;
  readonly altitude?: number;
}

/** How long to wait for the position. Phones may need several seconds to find it. */
const timeoutMs = 10_000;

/**
 * Returns the phone's position, or undefined if the shopper doesn't allow it. With `withoutAsking`, the shopper isn't
 * asked, and the position is only returned if it was allowed before.
 */
export async function getPositionOrUndefinedIfDenied(withoutAsking: boolean): Promise<Position | undefined> {
  const { geolocation, permissions } = navigator;
  if (!geolocation) return undefined;
  if (withoutAsking && (await permissions?.query({ name: 'geolocation' }))?.state !== 'granted') return undefined;
  return new Promise((resolve, reject) => {
    geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude, altitude } }) =>
        resolve({ latitude, longitude, ...(altitude === null ? {} : { altitude }) }),
      (error) => {
        if (error.code === error.PERMISSION_DENIED) resolve(undefined);
        else reject(new Error(`Error on retrieve location silently ${error.message}`));
      },
      { timeout: timeoutMs },
    );
  });
}
