import { type ReactNode, Suspense, useRef, useState, useSyncExternalStore } from 'react';
import { findTopic, groups, nameIn } from './catalogue';
import css from './Gallery.module.css';
import { Start } from './Start';
import { Tokens } from './Tokens';
import { TopicPage } from './TopicPage';

/** Links change the page in place, so that the list beside it stays where it is. */
const navigation = window.navigation;
const listeners = new Set<() => void>();
navigation?.addEventListener('navigate', (event) => {
  const { pathname, origin } = new URL(event.destination.url);
  if (!event.canIntercept || event.hashChange || origin !== location.origin) return;
  if (!/^\/gallery(\/|$)/.test(pathname)) return;
  event.intercept({
    async handler() {
      await findTopic(nameIn(pathname));
      for (const listener of listeners) listener();
      // The browser scrolls to the right place when the page has its height.
      await new Promise((resolve) => requestAnimationFrame(resolve));
    },
  });
});

function usePath(): string {
  return useSyncExternalStore(
    (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    () => location.pathname,
  );
}

export function Gallery(): ReactNode {
  const name = nameIn(usePath());
  return (
    <div className={css.gallery} data-start={name === '' || undefined}>
      <header className={css.top}>
        <a href="/gallery">Components</a>
      </header>
      <Index current={name} />
      <main key={name} className={css.page}>
        <Suspense>{name === '' ? <Start /> : name === 'tokens' ? <Tokens /> : <TopicPage name={name} />}</Suspense>
      </main>
    </div>
  );
}

/** All pages of the gallery, by family; what is typed into the field leaves those whose names hold it. */
function Index({ current }: { current: string }): ReactNode {
  const [wanted, setWanted] = useState('');
  const list = useRef<HTMLDivElement>(null);
  const found = [...groups]
    .map(([title, names]) => ({ title, names: names.filter((name) => isLike(`${title} ${name}`, wanted)) }))
    .filter(({ names }) => names.length > 0);
  return (
    <nav className={css.index} aria-label="Components">
      <form
        onSubmit={(event) => {
          event.preventDefault();
          list.current?.querySelector('a')?.click();
        }}
      >
        <input
          type="search"
          placeholder="Find a type"
          aria-label="Find a type"
          value={wanted}
          onChange={({ target }) => setWanted(target.value)}
        />
      </form>
      <div ref={list} className={css.list}>
        {found.map(({ title, names }) => (
          <section key={title}>
            <h2>{title}</h2>
            <ul>
              {names.map((name) => (
                <li key={name}>
                  <a href={`/gallery/${name}`} aria-current={name === current ? 'page' : undefined}>
                    {name}
                  </a>
                </li>
              ))}
            </ul>
          </section>
        ))}
        {found.length === 0 && <p>No type has “{wanted}” in its name.</p>}
      </div>
    </nav>
  );
}

function isLike(name: string, wanted: string): boolean {
  return name.toLowerCase().includes(wanted.trim().toLowerCase());
}
