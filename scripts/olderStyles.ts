import { browserslistToTargets, transform } from 'lightningcss';
import type { Plugin } from 'vite';

/**
 * Converts style sheets for the oldest supported browsers, in development and in tests. In production builds, Vite does
 * that itself.
 */
export function devStylesForOldBrowsersPlugin(browsers: string[]): Plugin {
  const targets = browserslistToTargets(browsers);
  return {
    name: 'older-styles',
    apply: 'serve',
    transform: {
      // Runs after the class names of CSS modules are replaced, and before the style sheet becomes a script.
      filter: { id: /\.css$/ },
      handler(css, filename) {
        return { code: transform({ filename, code: Buffer.from(css), targets }).code.toString(), map: null };
      },
    },
  };
}
