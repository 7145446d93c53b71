import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { Answer, Call } from './backend';
import { column, heading, node, open, text } from './nodes';

const components = new URL('../src/components/', import.meta.url);

/** The example documents that lie beside the components: one page for each type name. */
function examples(): Map<string, URL> {
  const found = new Map<string, URL>();
  for (const family of readdirSync(components)) {
    const folder = new URL(`${family}/examples/`, components);
    if (!existsSync(folder)) continue;
    for (const file of readdirSync(folder)) found.set(basename(file, '.json'), new URL(file, folder));
  }
  return found;
}

export function galleryNames(): string[] {
  return [...examples().keys()];
}

export function galleryPage({ name }: Call): Answer | undefined {
  if (name === '') return { render: [overview()] };
  const file = examples().get(name);
  return file && { render: [JSON.parse(readFileSync(file, 'utf8'))] };
}

function overview(): unknown {
  const entry = (name: string) =>
    node('gestureDetector', {
      action: open(`/gallery/${name}`),
      child: text(name, { paddingTop: 'qx-space-2', paddingBottom: 'qx-space-2' }),
    });
  return {
    type: 'page',
    body: [column([heading('Components'), ...galleryNames().map(entry)], { padding: 'qx-space-4' })],
  };
}
