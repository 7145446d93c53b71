import css from './gridView.module.css';

/**
 * Closes the gaps between tiles of different heights. For this the grid has rows of one pixel, and each tile spans as
 * many rows as it is high. The returned function ends the observation of the tiles.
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
 * The tiles of a long grid are in groups of whole rows. If a node draws nothing or a template draws several tiles, a
 * group can end in the middle of a row and leave a hole. This function then joins all groups into one grid. The
 * returned function ends the observation of the tiles.
 */
export function joinGroupsWithIncompleteRows(grid: HTMLElement | null): (() => void) | undefined {
  if (!grid) return undefined;
  // Only called for grids with several groups, because reading a style makes the browser calculate the layout early.
  const readColumnCount = () => Number(getComputedStyle(grid).getPropertyValue('--columns'));
  const updateJoining = () => {
    const containers = findTileContainers(grid, (box) => changes.observe(box, { childList: true }));
    const endsEarly = containers.some(
      (box, index) => index > 0 && box !== containers[index - 1] && index % readColumnCount() > 0,
    );
    grid.toggleAttribute('data-joined', endsEarly);
  };
  const changes = new MutationObserver(updateJoining);
  updateJoining();
  return () => changes.disconnect();
}

/**
 * Returns the parent of each tile: the grid, a group in it, or a group in a group. A `<template>` is no tile: it marks
 * where more tiles will be drawn.
 */
function findTileContainers(box: Element, onBox: (box: Element) => void): Element[] {
  onBox(box);
  return [...box.children].flatMap((child) => {
    if (child.classList.contains(css.grid ?? '')) return findTileContainers(child, onBox);
    return child.localName === 'template' ? [] : [box];
  });
}
