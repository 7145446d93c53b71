import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { appText } from '../../platform/texts/appText';
import { listOf, text } from '../../records/codecs';
import { record } from '../../records/record';
import type { OpenPage } from '../navigation/navigation';

/** An entry in the list of libraries, which the build creates. */
const Library = record('Library', { name: text(''), version: text(''), identifier: text(''), text: text('') });

/**
 * Returns a page with the licenses of all libraries in the app. The page has the theme of the one from which it was
 * opened.
 */
export async function createLicencesPage(theme: OpenPage['theme']): Promise<ActionResult> {
  const response = await fetch('/licenses.json');
  const libraries = listOf(Library).read(await response.json());
  const entries = libraries.map((library) => ({
    type: 'expandableSections',
    key: library.name,
    parameters: {
      title: `${library.name} ${library.version}`,
      state: 'collapsed',
      styleOverrides: { iconColor: 'qx-color-interface-label-primary' },
      content: { type: 'text', parameters: { text: joinWrappedLines(library.text) || library.identifier } },
    },
  }));
  const render = {
    appBar: {
      type: 'topNavigation',
      parameters: { title: appText('licenses') ?? 'Licenses', alignment: 'centerLeft' },
    },
    body: [{ type: 'column', parameters: { padding: 'qx-space-4', crossAxisAlignment: 'stretch', children: entries } }],
  };
  return { ...emptyResult, render, themeName: theme?.name, themeMode: theme?.mode };
}

/**
 * Joins the lines of paragraphs that were wrapped for a wide screen. After a line with fewer than 60 characters, the
 * line break stays.
 */
function joinWrappedLines(text: string): string {
  return text.replace(/(.{60,})\r?\n[ \t]*(?=\S)/g, '$1 ');
}
