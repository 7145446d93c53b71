/*
 * Draws one gallery page from the entry it is given, for components and actions alike. Whether the
 * entry has `action` decides the heading of the table, the closing text and whether the examples
 * run in the whole app. The captions, which are the keys of `examples`, tie the list of links to
 * the examples below it.
 */
import type { ReactNode } from 'react';
import type { GalleryPage } from './catalogue';
import { Example } from './Example';
import css from './Gallery.module.css';
import { Properties } from './Properties';

/** The page of a component or an action, with its examples and a table of its properties. */
export function ComponentOrActionPage({ name, galleryPage }: { name: string; galleryPage: GalleryPage }): ReactNode {
  // Without the empty default, an entry that leaves out `otherNames` would fail at
  // `otherNames.length` below.
  const { about, examples, tables, otherNames = [], component, action } = galleryPage;
  // Only the visible word changes: the link and the heading keep the id `properties` for actions,
  // too, so addresses ending in `#properties` work on both kinds of page.
  const properties = action ? 'Parameters' : 'Properties';
  // `Example` uses the plain caption as its id, while the link encodes it: "Two buttons" gets the
  // link `#Two%20buttons`. A caption "properties" would share its id with the heading of the
  // table.
  return (
    <>
      <title>{`${name} – Components`}</title>
      <h1>{name}</h1>
      {about && <p>{about}</p>}
      {otherNames.length > 0 && (
        <p>
          Also known as <code>{otherNames.join(', ')}</code>.
        </p>
      )}
      <nav className={css.contents} aria-label="On this page">
        <ul>
          <li>
            <a href="#properties">{properties}</a>
          </li>
          {Object.keys(examples).map((caption) => (
            <li key={caption}>
              <a href={`#${encodeURIComponent(caption)}`}>{caption}</a>
            </li>
          ))}
        </ul>
      </nav>
      {Object.entries(examples).map(([caption, example]) => (
        <Example
          key={caption}
          galleryPage={name}
          caption={caption}
          example={example}
          runsInApp={action !== undefined}
        />
      ))}
      <h2 id="properties">{properties}</h2>
      <Properties tables={tables} />
      {action && (
        <p>
          {action.takesForm && 'Everything that the shopper has filled in on the page is sent, too. '}
          Some <a href="/gallery/action#CallParameters">parameters</a> work with every action.
        </p>
      )}
      {component && (
        <p>
          Every node also has <a href="/gallery/node">a key, a context and other properties</a>.
          {component.takesPadding && (
            <>
              {' '}
              <code>padding</code>, <code>paddingTop</code>, <code>paddingBottom</code>, <code>paddingLeft</code> and{' '}
              <code>paddingRight</code> add free space around the component.
            </>
          )}
        </p>
      )}
    </>
  );
}
