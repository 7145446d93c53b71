import css from './gridView.module.css';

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

/**
 * Lines of a long grid stand in groups. Where a node draws nothing, or a template several, one would end before its line
 * does and leave a hole: then all tiles stand in one grid. The result ends that.
 */
export function closeLines(grid: HTMLElement | null): (() => void) | undefined {
  if (!grid) return undefined;
  const look = () => {
    const ungrouped = [...grid.children].findIndex(isGroup);
    if (ungrouped < 0) return;
    const groups = groupsIn(grid);
    const columns = Number(getComputedStyle(grid).getPropertyValue('--columns'));
    const counts = [ungrouped, ...groups.slice(0, -1).map((group) => group.childElementCount)];
    const endsEarly = counts.some((count) => count % columns > 0);
    grid.toggleAttribute('data-joined', endsEarly);
    for (const box of groups.flatMap((group) => [group, group.parentElement ?? grid])) {
      changes.observe(box, { childList: true });
    }
  };
  const changes = new MutationObserver(look);
  changes.observe(grid, { childList: true });
  look();
  return () => changes.disconnect();
}

function isGroup({ classList }: Element): boolean {
  return classList.contains(css.grid ?? '');
}

/** Those of a very long grid stand in groups, too. */
function groupsIn(box: Element): Element[] {
  return [...box.children].filter(isGroup).flatMap((group) => {
    const inner = groupsIn(group);
    return inner.length > 0 ? inner : [group];
  });
}
