/*
 * Lays out one gallery topic from data that the caller has already loaded: introduction, contents,
 * examples, then the tables of properties. The order of the examples follows the keys of
 * `examples`, both in the contents and below it. Nothing is fetched or remembered here.
 */
import type { ReactNode } from 'react';
import type { Topic } from './catalogue';
import { Example } from './Example';
import css from './Gallery.module.css';
import { Properties } from './Properties';

/** A component, or one of the basics: its examples and the table of its properties. */
export function TopicPage({ name, topic }: { name: string; topic: Topic }): ReactNode {
  // `component` is missing for topics that aren't components, and then the other names and the
  // closing note on keys and padding are left out.
  const { about, examples, tables, component } = topic;
  // Captions are encoded for the links because they may contain spaces: "A text" becomes
  // "#A%20text". The link to the properties relies on the fixed id of the heading further down.
  return (
    <>
      <title>{`${name} – Components`}</title>
      <h1>{name}</h1>
      {about && <p>{about}</p>}
      {component && component.otherNames.length > 0 && (
        <p>
          Also known as <code>{component.otherNames.join(', ')}</code>.
        </p>
      )}
      <nav className={css.contents} aria-label="On this page">
        <ul>
          <li>
            <a href="#properties">Properties</a>
          </li>
          {Object.keys(examples).map((caption) => (
            <li key={caption}>
              <a href={`#${encodeURIComponent(caption)}`}>{caption}</a>
            </li>
          ))}
        </ul>
      </nav>
      {Object.entries(examples).map(([caption, example]) => (
        <Example key={caption} topic={name} caption={caption} example={example} />
      ))}
      <h2 id="properties">Properties</h2>
      <Properties tables={tables} />
      {component && (
        <p>
          Every node has a <a href="/gallery/node">key, a context and more</a> besides.
          {component.takesPadding && (
            <>
              {' '}
              <code>padding</code>, <code>paddingTop</code>, <code>paddingBottom</code>, <code>paddingLeft</code> and{' '}
              <code>paddingRight</code> among the parameters put free space around it.
            </>
          )}
        </p>
      )}
    </>
  );
}
