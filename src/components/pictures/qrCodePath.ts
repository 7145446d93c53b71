type QrModules = readonly (readonly boolean[])[];

/** Returns the dark squares of a QR code as an SVG path. Each square is 1 unit wide. */
export function qrCodeToSvgPath(modules: QrModules): string {
  return joinModules(modules, (isDark, x, y) => (isDark ? `M${x} ${y}h1v1h-1z` : ''));
}

/** Returns the dark squares of a QR code as an SVG path. Connected squares form a shape with rounded corners. */
export function qrCodeToRoundedSvgPath(modules: QrModules): string {
  return joinModules(modules, (isDark, x, y) => {
    const isDarkAt = (dx: number, dy: number) => modules[y + dy]?.[x + dx] === true;
    return isDark ? drawRoundedSquare(x, y, isDarkAt) : drawInnerCorners(x, y, isDarkAt);
  });
}

type IsDarkAt = (dx: number, dy: number) => boolean;

/** Draws a dark square. A corner is rounded if both squares next to it are light. */
function drawRoundedSquare(x: number, y: number, isDarkAt: IsDarkAt): string {
  const isAlone = !isDarkAt(1, 0) && !isDarkAt(-1, 0) && !isDarkAt(0, 1) && !isDarkAt(0, -1);
  const outline = corners.map(([dx, dy]) => {
    const isConnected = isDarkAt(dx, 0) || isDarkAt(0, dy);
    if (isConnected) return drawCorner(x, y, dx, dy, 0);
    return drawCorner(x, y, dx, dy, isAlone ? 0.3 : 0.5);
  });
  return `M${outline.join('L')}z`;
}

/**
 * Rounds the inner corners of a dark shape. Where three dark squares surround a corner of a light square, that corner
 * is filled with a dark curve.
 */
function drawInnerCorners(x: number, y: number, isDarkAt: IsDarkAt): string {
  const filledCorners = corners.filter(([dx, dy]) => isDarkAt(dx, 0) && isDarkAt(0, dy) && isDarkAt(dx, dy));
  return filledCorners
    .map(([dx, dy]) => `M${drawCorner(x, y, dx, dy, 0.25)}L${x + (1 + dx) / 2} ${y + (1 + dy) / 2}z`)
    .join('');
}

/** Returns the part of a square's outline that goes around one corner, clockwise. */
function drawCorner(x: number, y: number, dx: number, dy: number, radius: number): string {
  const cornerX = x + (1 + dx) / 2;
  const cornerY = y + (1 + dy) / 2;
  // The direction in which the outline reaches the corner. After the corner, the direction is turned by 90 degrees.
  const [inX, inY] = dx === dy ? [0, dy] : [dx, 0];
  const start = `${cornerX - inX * radius} ${cornerY - inY * radius}`;
  const end = `${cornerX - inY * radius} ${cornerY + inX * radius}`;
  return `${start}Q${cornerX} ${cornerY} ${end}`;
}

/** The corners of a square, clockwise. */
const corners = [
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
] as const;

function joinModules(modules: QrModules, draw: (isDark: boolean, x: number, y: number) => string): string {
  return modules.map((row, y) => row.map((isDark, x) => draw(isDark, x, y)).join('')).join('');
}
