/*
 * Draws a fixed page of instructions for putting a build on a host, without props, state or
 * effects. The text is written by hand and takes nothing from the build or from a host, so a
 * change to the output folder, the caching or the way phones update must be carried over here,
 * too.
 */
import type { ReactNode } from 'react';
import css from './Gallery.module.css';

/** For those who put the app on a host. */
export function IntoTheWorld(): ReactNode {
  // The order of the upload list matters: `index.html` comes last because it makes the release
  // visible, and by then the files it refers to must be in place. The section on calling a release
  // back relies on the same order, so keep the two in step. The `{' '}` pieces hold the space
  // between a word at the end of a line and the `code` element after it, which JSX would otherwise
  // drop together with the line break.
  return (
    <div className={css.start}>
      <title>into the world – Components</title>
      <h1>into the world</h1>
      <p>
        <code>npm run build</code> makes the folder <code>dist</code>. Any host for files can serve it, over https, with
        the shop’s backend beside it or elsewhere. Keep the folder of each release.
      </p>
      <h2>Upload</h2>
      <ol>
        <li>
          First all files but <code>index.html</code>. Delete none: pages that are open may need the old ones for some
          weeks.
        </li>
        <li>
          <code>index.html</code> last. With it the release is out.
        </li>
      </ol>
      <p>
        Phones look for a newer app after each start, and each hour at most when an open one comes back to the front.
        They take it when all of its files have come just as they were built, and begin with it at the next start. So a
        host may pack files, but must not write into them. An icon that has changed under its old name follows within a
        week.
      </p>
      <h2>What the host answers</h2>
      <ul>
        <li>
          <code>/assets/...</code>: the file, with <code>cache-control: public, max-age=31536000, immutable</code>. When
          it is missing, 404 and never a page.
        </li>
        <li>
          Any other file: with <code>cache-control: no-cache</code>, and 404 when it is missing.
        </li>
        <li>
          Any other address, such as <code>/product?id=cola</code>: <code>index.html</code>, with{' '}
          <code>cache-control: no-cache</code> and <code>content-security-policy: frame-ancestors 'self'</code>. Without
          that header other sites can show the shop in a frame and have shoppers tap what they don’t see.
        </li>
        <li>A notice that the shop is closed: with the status 503. Phones that have the app start it all the same.</li>
      </ul>
      <h2>Call a release back</h2>
      <p>
        Upload the folder of the release before, in the same order. Phones take it like any newer one, also those on
        which the bad one doesn’t start. Carts and sign-ins stay.
      </p>
    </div>
  );
}
