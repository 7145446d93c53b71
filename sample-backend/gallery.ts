import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { Answer, Call } from './call';
import { between, column, expanded, heading, node, open, type PageNode, space } from './nodes';
import { backBar, list, section, topBar } from './parts';

const components = new URL('../src/components/', import.meta.url);

/** The example documents that lie beside the components, by family: one page for each type name. */
function examples(): Map<string, string[]> {
  const found = new Map<string, string[]>();
  for (const family of readdirSync(components)) {
    const folder = new URL(`${family}/examples/`, components);
    const files = existsSync(folder) ? readdirSync(folder) : [];
    const names = files.map((file) => basename(file, '.json'));
    if (names.length > 0) found.set(family, names);
  }
  return found;
}

export function galleryNames(): string[] {
  return [...examples().values()].flat();
}

export function galleryPage({ name }: Call): Answer | undefined {
  if (name === '') return { render: [overview()] };
  const family = [...examples()].find(([, names]) => names.includes(name))?.[0];
  if (!family) return undefined;
  const document = JSON.parse(readFileSync(new URL(`${family}/examples/${name}.json`, components), 'utf8'));
  return { render: [{ appBar: backBar([expanded(heading(name, { maxLines: 1 }))]), ...document }] };
}

function overview(): unknown {
  const families = [...examples()].map(([family, names]) => section(capitalized(family), list(names.map(entry))));
  return {
    type: 'page',
    appBar: topBar([heading('Components')]),
    body: [column(between(space(28), families), { padding: 'qx-space-4' })],
  };
}

function entry(name: string): PageNode {
  return node('listItem', {
    text: name,
    trailingIcon: { iconName: 'chevron_right' },
    onPressed: open(`/gallery/${name}`),
    last: true,
  });
}

function capitalized(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1);
}
