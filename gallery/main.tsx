import { type ReactNode, Suspense, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import '../src/design/fonts.css';
import { ThemeScope } from '../src/design/ThemeScope';
import { findTheme } from '../src/design/theme';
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
  return <ThemeScope theme={findTheme('pavov1', isDark ? 'dark' : 'light')}>{children}</ThemeScope>;
}

/** Whole pages stand in frames of their own, where this address asks for one of them. */
const example = new URLSearchParams(location.search).get('example');

createRoot(document.getElementById('gallery') as HTMLElement).render(
  <Themed>
    {example === null ? (
      <Gallery />
    ) : (
      <Suspense>
        <PageExample caption={example} />
      </Suspense>
    )}
  </Themed>,
);
