export interface Position {
  readonly latitude: number;
  readonly longitude: number;
  readonly altitude?: number;
}

/** Returns the phone's position, or undefined if the shopper doesn't allow it. */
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
      { timeout: 10_000 },
    );
  });
}
