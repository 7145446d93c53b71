import css from './gridView.module.css';

/**
 * Closes the gaps between tiles of different heights. For this the grid has rows of one pixel, and each tile spans as
 * many rows as it is high. The returned function ends the observation of the tiles.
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
 * Joins all groups of tiles into one grid if a group ends in the middle of a row, which would leave a hole. Long grids
 * have groups of whole rows, but a node that draws nothing or a template that draws several tiles changes the number of
 * tiles. The returned function ends the observation of the tiles.
 */
export function joinGroupsWithIncompleteRows(grid: HTMLElement | null): (() => void) | undefined {
  if (!grid) return undefined;
  const childrenObserver = new MutationObserver(() => joinOrSeparateGroups());
  const joinOrSeparateGroups = () => {
    const observeChildren = (container: Element) => childrenObserver.observe(container, { childList: true });
    const containerOfEachTile = findContainerOfEachTile(grid, observeChildren);
    const hasIncompleteRow = containerOfEachTile.some((container, tileIndex) => {
      const isFirstInGroup = tileIndex > 0 && container !== containerOfEachTile[tileIndex - 1];
      // The number of columns is only read if there are groups, because reading it makes the browser calculate the
      // layout early.
      return isFirstInGroup && tileIndex % readColumnCount(grid) > 0;
    });
    grid.toggleAttribute('data-joined', hasIncompleteRow);
  };
  joinOrSeparateGroups();
  return () => childrenObserver.disconnect();
}

function readColumnCount(grid: HTMLElement): number {
  return Number(getComputedStyle(grid).getPropertyValue('--columns'));
}

/**
 * Returns the parent of each tile: the grid, a group in it, or a group in a group. A `<template>` is no tile: it marks
 * where more tiles will be drawn. `onContainer` is called for the grid and each group.
 */
function findContainerOfEachTile(container: Element, onContainer: (container: Element) => void): Element[] {
  onContainer(container);
  return [...container.children].flatMap((child) => {
    const isGroup = child.classList.contains(css.grid ?? '');
    if (isGroup) return findContainerOfEachTile(child, onContainer);
    return child.localName === 'template' ? [] : [container];
  });
}
