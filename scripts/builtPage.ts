import type { Plugin } from 'vite';

/**
 * Only the app's own code runs, whatever finds its way into a page. Documents name pictures, films, requests and frames
 * of any host.
 */
const policy = {
  'default-src': "'self'",
  'script-src': "'self'",
  'worker-src': "'self' blob:",
  'object-src': "'none'",
  'base-uri': "'none'",
  'form-action': "'self'",
  'style-src': "'self' 'unsafe-inline'",
  'font-src': "'self' https: data:",
  'img-src': "'self' https: data: blob:",
  'media-src': "'self' https: data: blob:",
  'connect-src': "'self' https: data: blob:",
  'frame-src': "'self' https: data: blob:",
};

/** Adds to the built app's page what the development server could not live with. */
export function builtPage(): Plugin {
  return {
    name: 'built-page',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const rules = Object.entries(policy).map((rule) => rule.join(' '));
        const tags = [`<meta http-equiv="Content-Security-Policy" content="${rules.join('; ')}" />`];
        // The browser asks at once for what draws the app. The rest asks for the first page meanwhile, so it goes first.
        const screen = Object.values(bundle).find((file) => file.type === 'chunk' && file.name === 'screen');
        if (screen?.type === 'chunk') {
          tags.push(`<link rel="modulepreload" crossorigin href="/${screen.fileName}" fetchpriority="low" />`);
          const styles = [...(screen.viteMetadata?.importedCss ?? [])];
          tags.push(...styles.map((file) => `<link rel="preload" as="style" crossorigin href="/${file}" />`));
        }
        return html.replace('<meta charset="utf-8" />', (first) => [first, ...tags].join('\n    '));
      },
    },
  };
}
