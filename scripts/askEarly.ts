import type { Plugin } from 'vite';

/**
 * Lets the browser ask for the code that draws the app while it still reads the first lines of the page. That code may
 * wait for the rest of the app, which asks for the first page meanwhile.
 */
export function askEarly(): Plugin {
  return {
    name: 'ask-early',
    transformIndexHtml: {
      order: 'post',
      handler(_, { bundle = {} }) {
        const screen = Object.values(bundle).find((file) => file.type === 'chunk' && file.name === 'screen');
        if (screen?.type !== 'chunk') return [];
        const styles = [...(screen.viteMetadata?.importedCss ?? [])];
        return [
          { tag: 'link', attrs: { rel: 'modulepreload', crossorigin: true, href: `/${screen.fileName}`, fetchpriority: 'low' } },
          ...styles.map((file) => ({ tag: 'link', attrs: { rel: 'preload', as: 'style', crossorigin: true, href: `/${file}` } })),
        ];
      },
    },
  };
}
