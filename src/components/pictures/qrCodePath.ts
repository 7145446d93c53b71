type QrModules = readonly (readonly boolean[])[];

/** Returns the dark squares of a QR code as an SVG path. Each square is 1 unit wide. */
export function qrCodeToSvgPath(modules: QrModules): string {
  return joinModules(modules, (isDark, x, y) => (isDark ? `M${x} ${y}h1v1h-1z` : ''));
}

/**
 * Returns the dark squares of a QR code as an SVG path with rounded corners, where they are not connected to another
 * one.
 */
export function qrCodeToRoundedSvgPath(modules: QrModules): string {
  return joinModules(modules, (isDark, x, y) => {
    const darkAt = (dx: number, dy: number) => modules[y + dy]?.[x + dx] === true;
    const isAlone = !darkAt(1, 0) && !darkAt(-1, 0) && !darkAt(0, 1) && !darkAt(0, -1);
    const parts = corners.map(([dx, dy]) => {
      // The outline runs clockwise. `inX` and `inY` are its direction on the way to the corner.
      const [inX, inY] = dx === dy ? [0, dy] : [dx, 0];
      const corner = [x + (1 + dx) / 2, y + (1 + dy) / 2] as const;
      const curve = (radius: number) =>
        `${corner[0] - inX * radius} ${corner[1] - inY * radius}Q${corner.join(' ')} ${corner[0] - inY * radius} ${corner[1] + inX * radius}`;
      const sides = [darkAt(dx, 0), darkAt(0, dy)];
      if (isDark) return curve(sides.includes(true) ? 0 : isAlone ? 0.3 : 0.5);
      return sides.includes(false) || !darkAt(dx, dy) ? '' : `M${curve(0.25)}L${corner.join(' ')}z`;
    });
    return isDark ? `M${parts.join('L')}z` : parts.join('');
  });
}

const corners = [
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
] as const;

function joinModules(modules: QrModules, draw: (isDark: boolean, x: number, y: number) => string): string {
  return modules.map((row, y) => row.map((isDark, x) => draw(isDark, x, y)).join('')).join('');
}
