import css from './gridView.module.css';

/**
 * Lets the tiles of a grid close up where some are as high as their content: its rows are one pixel high, and each tile
 * spans as many as it needs. The result ends that.
 */
export function packTilesByHeight(grid: HTMLElement | null): (() => void) | undefined {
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

/**
 * Lines of a long grid stand in groups. Where a node draws nothing, or a template several, one would end before its line
 * does and leave a hole: then all tiles stand in one grid. The result ends that.
 */
export function joinGroupsWithIncompleteRows(grid: HTMLElement | null): (() => void) | undefined {
  if (!grid) return undefined;
  // Asked for only in long grids: the browser has to work it out before it draws.
  const columns = () => Number(getComputedStyle(grid).getPropertyValue('--columns'));
  const look = () => {
    const boxes = findTileContainers(grid, (box) => changes.observe(box, { childList: true }));
    const endsEarly = boxes.some((box, index) => index > 0 && box !== boxes[index - 1] && index % columns() > 0);
    grid.toggleAttribute('data-joined', endsEarly);
  };
  const changes = new MutationObserver(look);
  look();
  return () => changes.disconnect();
}

/** For each tile what it stands in: the grid, a group, or a group in a group. The mark where more will come is no tile. */
function findTileContainers(box: Element, onBox: (box: Element) => void): Element[] {
  onBox(box);
  return [...box.children].flatMap((child) => {
    if (child.classList.contains(css.grid ?? '')) return findTileContainers(child, onBox);
    return child.localName === 'template' ? [] : [box];
  });
}
