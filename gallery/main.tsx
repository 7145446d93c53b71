import { type ReactNode, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import '../src/design/fonts.css';
import { ThemeScope } from '../src/design/ThemeScope';
import { getBuiltInTheme } from '../src/design/theme';
import { galleryPathToPageName, loadGalleryPage } from './catalogue';
import { rootElementChanges } from './family';
import { Gallery } from './Gallery';
import { PageExample } from './PageExample';

const darkness = matchMedia('(prefers-color-scheme: dark)');

function Themed({ children }: { children: ReactNode }): ReactNode {
  const isDark = useSyncExternalStore(
    (listener) => {
      darkness.addEventListener('change', listener);
      return () => darkness.removeEventListener('change', listener);
    },
    () => darkness.matches,
  );
  return <ThemeScope theme={getBuiltInTheme('pavov1', isDark ? 'dark' : 'light')}>{children}</ThemeScope>;
}

/**
 * Renders the page of a component, an action or a chapter. A top-level `await` instead of this function would never
 * end: the built gallery has all modules in one file, and `loadGalleryPage` imports some of them, so the file would wait
 * for itself.
 */
async function renderGalleryPage(name: string): Promise<void> {
  const galleryPage = await loadGalleryPage(name);
  // With the parameter "example", the page shows only that example. The gallery opens such pages in frames.
  const caption = new URLSearchParams(location.search).get('example') ?? '';
  const example = galleryPage?.examples[caption];
  // Some examples need another text direction or font size for the whole document.
  rootElementChanges[caption]?.(document.documentElement);
  createRoot(document.getElementById('gallery') as HTMLElement).render(
    <Themed>{example ? <PageExample example={example} /> : <Gallery first={{ name, galleryPage }} />}</Themed>,
  );
}

void renderGalleryPage(galleryPathToPageName(location.pathname));
