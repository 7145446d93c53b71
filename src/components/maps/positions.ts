/** A position on the earth, in degrees. */
export interface Position {
  readonly latitude: number;
  readonly longitude: number;
}

/**
 * Returns a position that maps can show. A latitude above 90 becomes 90, and one below -90 becomes -90. A longitude
 * above 180 or below -180 degrees continues on the other side of the earth: 190 becomes -170.
 */
export function normalizePosition({ latitude, longitude }: Position): Position {
  return {
    latitude: Math.min(90, Math.max(-90, latitude)),
    // The result for an infinite longitude would be NaN, so it becomes 0.
    longitude: Math.abs(longitude) <= 180 ? longitude : ((((longitude + 180) % 360) + 360) % 360) - 180 || 0,
  };
}

export function isValidPosition({ latitude, longitude }: Position): boolean {
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;
}
