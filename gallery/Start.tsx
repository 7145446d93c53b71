/*
 * Draws the gallery's introduction from fixed text. It takes no properties and holds no state, and
 * its links are plain anchors with addresses written out by hand, so a topic that gets a new name
 * needs its link changed here too.
 */
import type { ReactNode } from 'react';
import css from './Gallery.module.css';

export function Start(): ReactNode {
  return (
    <div className={css.start}>
      <title>Components</title>
      <h1>Components</h1>
      <p>
        The app’s pages are JSON documents: trees of nodes that each draw a component. Every component that the app can
        draw is here, with documents to copy and a table of its properties.
      </p>
      <p>
        Begin with a <a href="/gallery/page">page</a>, a <a href="/gallery/node">node</a>, an{' '}
        <a href="/gallery/action">action</a> and the backend’s <a href="/gallery/answer">answer</a> to one. What actions
        can do stands at the end of the list. Colours, sizes and spaces have names: the{' '}
        <a href="/gallery/tokens">tokens</a>. When the shop is ready, it goes{' '}
        <a href="/gallery/into the world">into the world</a>.
      </p>
    </div>
  );
}
