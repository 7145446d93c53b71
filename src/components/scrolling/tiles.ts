/**
 * Lets the tiles of a grid close up where some are as high as their content: its rows are one pixel high, and each tile
 * spans as many as it needs. The result ends that.
 */
export function packTiles(grid: HTMLElement | null): (() => void) | undefined {
  if (!grid) return undefined;
  const gap = Number.parseFloat(getComputedStyle(grid).getPropertyValue('--row-gap'));
  const sizes = new ResizeObserver((entries) => {
    for (const { target } of entries) {
      const { style, offsetHeight } = target as HTMLElement;
      style.gridRowEnd = `span ${Math.ceil(offsetHeight + gap)}`;
    }
  });
  const observe = () => {
    for (const tile of grid.children) sizes.observe(tile);
  };
  observe();
  const changes = new MutationObserver(observe);
  changes.observe(grid, { childList: true });
  return () => {
    sizes.disconnect();
    changes.disconnect();
  };
}
