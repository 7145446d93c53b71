import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { ChapterPage } from './ChapterPage';
import { ComponentOrActionPage } from './ComponentOrActionPage';
import { families, type GalleryPage, galleryPathToPageName, loadGalleryPage, pageNamesByGroup } from './catalogue';
import { findTitleInChapterFile } from './chapters';
import { DesignTokensPage } from './DesignTokensPage';
import { FamilyPage } from './FamilyPage';
import css from './Gallery.module.css';
import { findChapterPassagesWithAllWords, type Passage } from './search';

interface OpenGalleryPage {
  readonly name: string;
  readonly galleryPage: GalleryPage | undefined;
}

export function Gallery({ first }: { first: OpenGalleryPage }): ReactNode {
  const [{ name, galleryPage }, show] = useState(first);
  useEffect(() => {
    // Scrolls to the example that the URL names, such as "#Two%20buttons". The browser could not do that while the page
    // was loading, because the example was not rendered yet.
    document.getElementById(decodeURIComponent(location.hash.slice(1)))?.scrollIntoView();
    return openGalleryLinksInPlace(show);
  }, []);
  return (
    <div className={css.gallery} data-start={name === '' || undefined}>
      <header className={css.top}>
        <a href="/gallery">Components</a>
      </header>
      <NavigationIndex current={name} />
      <main key={name} className={css.page}>
        <PageContent name={name} galleryPage={galleryPage} />
      </main>
    </div>
  );
}

function PageContent({ name, galleryPage }: OpenGalleryPage): ReactNode {
  if (name === 'tokens') return <DesignTokensPage />;
  if (!galleryPage) return null;
  if (galleryPage.pieces) return <ChapterPage name={name} pieces={galleryPage.pieces} tables={galleryPage.tables} />;
  if (galleryPage.isFamily) return <FamilyPage name={name} galleryPage={galleryPage} />;
  return <ComponentOrActionPage name={name} galleryPage={galleryPage} />;
}

/**
 * Opens links within the gallery without reloading the document, so that the navigation list keeps its scroll position.
 * Returns a function that removes the listener.
 */
function openGalleryLinksInPlace(show: (galleryPage: OpenGalleryPage) => void): () => void {
  const openInPlace = (event: NavigateEvent) => {
    const { pathname } = new URL(event.destination.url);
    const leadsToGalleryPage = !event.hashChange && /^\/gallery(\/|$)/.test(pathname);
    if (!event.canIntercept || !leadsToGalleryPage) return;
    event.intercept({
      async handler() {
        const name = galleryPathToPageName(pathname);
        const galleryPage = await loadGalleryPage(name);
        flushSync(() => show({ name, galleryPage }));
        // The browser scrolls when this function ends, so the new page must have its final height by then.
        await new Promise((resolve) => requestAnimationFrame(resolve));
      },
    });
  };
  window.navigation?.addEventListener('navigate', openInPlace);
  return () => window.navigation?.removeEventListener('navigate', openInPlace);
}

/**
 * The list of all pages, grouped by family, with a search field. A search also lists matching passages in the chapters.
 */
function NavigationIndex({ current }: { current: string }): ReactNode {
  const [searchText, setSearchText] = useState('');
  const list = useRef<HTMLDivElement>(null);
  const matchingGroups = [...pageNamesByGroup]
    .map(([title, names]) => ({
      title,
      names: names.filter((name) => matchesSearch(`${title} ${name} ${pageTitle(name)}`, searchText)),
    }))
    .filter(({ names }) => names.length > 0);
  const passages = findChapterPassagesWithAllWords(searchText);
  const openFirstResult = (event: FormEvent) => {
    event.preventDefault();
    list.current?.querySelector<HTMLElement>('li a')?.click();
  };
  return (
    <nav className={css.index} aria-label="Components">
      <form onSubmit={openFirstResult}>
        <input
          type="search"
          placeholder="Find a name or a word"
          aria-label="Find a name or a word"
          value={searchText}
          onChange={({ target }) => setSearchText(target.value)}
        />
      </form>
      <div ref={list} className={css.list}>
        {matchingGroups.map(({ title, names }) => (
          <section key={title}>
            <h2>{families.includes(title) ? <a href={`/gallery/family:${title}`}>{title}</a> : title}</h2>
            <ul>
              {names.map((name) => (
                <li key={name}>
                  <a href={`/gallery/${name}`} aria-current={name === current ? 'page' : undefined}>
                    {pageTitle(name)}
                  </a>
                </li>
              ))}
            </ul>
          </section>
        ))}
        {passages.length > 0 && <PassageList passages={passages} />}
        {matchingGroups.length + passages.length === 0 && <p>Nothing found for “{searchText}”.</p>}
      </div>
    </nav>
  );
}

function PassageList({ passages }: { passages: readonly Passage[] }): ReactNode {
  return (
    <section>
      <h2>In the chapters</h2>
      <ul>
        {passages.map(({ chapter, address, text: [before, word, after] }) => (
          <li key={address}>
            <a href={address} className={css.passage}>
              <strong>{pageTitle(chapter)}</strong> {before}
              <mark>{word}</mark>
              {after}
            </a>
          </li>
        ))}
      </ul>
    </section>
  );
}

/** Returns the title of a gallery page, such as "Name and logo" for the chapter "your-name". */
function pageTitle(name: string): string {
  if (name === 'tokens') return 'Tokens';
  return findTitleInChapterFile(name) ?? name.replace(/^action:/, '');
}

function matchesSearch(name: string, searchText: string): boolean {
  return name.toLowerCase().includes(searchText.trim().toLowerCase());
}
