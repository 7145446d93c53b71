import type { ReactNode } from 'react';
import type { GalleryPage } from './catalogue';
import { PhoneFrame } from './Example';

/**
 * Shows all examples of a component family in typical layouts, such as a narrow tile or a tray. Each layout has its own
 * phone frame.
 */
export function FamilyPage({ name, galleryPage }: { name: string; galleryPage: GalleryPage }): ReactNode {
  const [, family] = name.split(':');
  return (
    <>
      <title>{`${family} – Components`}</title>
      <h1>{family}</h1>
      <p>All examples of this family, as they look in the places where shops use them.</p>
      {Object.keys(galleryPage.examples).map((caption) => (
        <section key={caption} aria-label={caption}>
          <h2>{caption}</h2>
          <PhoneFrame address={`/gallery/${name}?${new URLSearchParams({ example: caption })}`} />
        </section>
      ))}
    </>
  );
}
