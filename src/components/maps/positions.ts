/** In degrees. */
export interface Position {
  readonly latitude: number;
  readonly longitude: number;
}

/** Maps end at the poles and go round the earth: what lies beyond is moved to where it would be found. */
export function normalizePosition({ latitude, longitude }: Position): Position {
  return {
    latitude: Math.min(90, Math.max(-90, latitude)),
    // An endless number is on no side of the earth.
    longitude: Math.abs(longitude) <= 180 ? longitude : ((((longitude + 180) % 360) + 360) % 360) - 180 || 0,
  };
}

export function isValidPosition({ latitude, longitude }: Position): boolean {
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;
}
