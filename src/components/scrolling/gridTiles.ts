import css from './gridView.module.css';

/**
 * Closes the gaps between tiles of different heights. The rows of the grid are one pixel high, and each tile spans one
 * row for each pixel of its height. Returns a function that stops observing the tiles.
 */
export function packTilesByHeight(grid: HTMLElement | null): (() => void) | undefined {
  if (!grid) return undefined;
  const gap = Number.parseFloat(getComputedStyle(grid).getPropertyValue('--row-gap'));
  const sizeObserver = new ResizeObserver((entries) => {
    for (const { target } of entries) {
      const { style, offsetHeight } = target as HTMLElement;
      style.gridRowEnd = `span ${Math.ceil(offsetHeight + gap)}`;
    }
  });
  const observeTiles = () => {
    for (const tile of grid.children) sizeObserver.observe(tile);
  };
  observeTiles();
  const childrenObserver = new MutationObserver(observeTiles);
  childrenObserver.observe(grid, { childList: true });
  return () => {
    sizeObserver.disconnect();
    childrenObserver.disconnect();
  };
}

/**
 * A long grid is split into groups of tiles. If the last row of a group isn't full, the grid would have a hole there,
 * so all groups are then joined into one grid. A row can be incomplete because a node can draw no tile or several
 * tiles. Returns a function that stops observing the tiles.
 */
export function joinGroupsWheneverRowIsIncomplete(grid: HTMLElement | null): (() => void) | undefined {
  if (!grid) return undefined;
  const update = () => {
    for (const container of findContainers(grid)) childrenObserver.observe(container, { childList: true });
    grid.toggleAttribute('data-joined', hasIncompleteRow(grid));
  };
  const childrenObserver = new MutationObserver(update);
  update();
  return () => childrenObserver.disconnect();
}

/** Whether a group of tiles begins in the middle of a row, because the previous group doesn't fill its last row. */
function hasIncompleteRow(grid: HTMLElement): boolean {
  const containers = findTileParents(grid);
  const firstTilesOfGroups = [...containers.keys()].filter(
    (tileIndex) => tileIndex > 0 && containers[tileIndex] !== containers[tileIndex - 1],
  );
  // Reading the number of columns makes the browser calculate the layout early, so it is only read if there are groups.
  return firstTilesOfGroups.some((tileIndex) => tileIndex % readColumnCount(grid) > 0);
}

function readColumnCount(grid: HTMLElement): number {
  return Number(getComputedStyle(grid).getPropertyValue('--columns'));
}

/** Returns the elements that contain tiles: the grid and all groups in it, including nested ones. */
function findContainers(container: Element): Element[] {
  return [container, ...[...container.children].filter(isGroup).flatMap(findContainers)];
}

/** Returns the parent of each tile. A `<template>` is no tile: it marks where more tiles will be drawn. */
function findTileParents(container: Element): Element[] {
  return [...container.children].flatMap((child) => {
    if (isGroup(child)) return findTileParents(child);
    return child.localName === 'template' ? [] : [container];
  });
}

function isGroup(element: Element): boolean {
  return element.classList.contains(css.grid ?? '');
}
