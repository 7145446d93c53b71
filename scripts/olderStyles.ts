import { browserslistToTargets, transform } from 'lightningcss';
import type { Plugin } from 'vite';

/**
 * Gives style sheets what the oldest browsers know them by, as a build does by itself: in tests and during development,
 * too, these show what shoppers see.
 */
export function stylesForOldBrowsersPlugin(browsers: string[]): Plugin {
  const targets = browserslistToTargets(browsers);
  return {
    name: 'older-styles',
    apply: 'serve',
    transform: {
      // After the classes of modules have their names, and before the sheet becomes a script.
      filter: { id: /\.css$/ },
      handler(css, filename) {
        return { code: transform({ filename, code: Buffer.from(css), targets }).code.toString(), map: null };
      },
    },
  };
}
