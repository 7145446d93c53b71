import type { Answer, Call } from './call';
import {
  between,
  column,
  type Examples,
  expanded,
  heading,
  node,
  note,
  open,
  type PageDocument,
  type PageNode,
  space,
} from './nodes';
import { backBar, list, section, topBar } from './parts';

/** The examples that lie beside the components: one page for each type name. */
const files = import.meta.glob<Examples>('../src/components/*/examples/*.ts', { import: 'examples' });

const entries = Object.entries(files).map(([path, load]) => {
  const [, family = '', name = ''] = /components\/(.+)\/examples\/(.+)\.ts$/.exec(path) ?? [];
  return { family, name, load };
});

export const galleryNames: readonly string[] = entries.map(({ name }) => name);

export async function galleryPage({ name, fields }: Call): Promise<Answer | undefined> {
  if (name === '') return { render: [overview()] };
  const examples = await entries.find((entry) => entry.name === name)?.load();
  if (!examples) return undefined;
  const single = examples[fields.example ?? ''];
  if (single && isPage(single)) return { render: [single] };
  const parts = Object.entries(examples).map(([caption, example]) =>
    column([
      note(caption),
      space(8),
      ...(isPage(example) ? [entry(caption, pageAddress(name, caption))] : shown(example)),
    ]),
  );
  return {
    render: [{ ...page(parts), appBar: backBar([expanded(heading(name, { maxLines: 1 }))]) }],
  };
}

function shown(example: PageNode | readonly PageNode[]): readonly PageNode[] {
  return 'type' in example ? [example] : between(space(8), example);
}

function isPage(example: Examples[string]): example is PageDocument {
  return 'body' in example;
}

function pageAddress(name: string, example: string): string {
  return `/gallery/${name}?${new URLSearchParams({ example })}`;
}

function overview(): unknown {
  const families = [...new Set(entries.map(({ family }) => family))];
  const parts = families.map((family) => {
    const types = entries.filter((entry) => entry.family === family);
    return section(capitalized(family), list(types.map(({ name }) => entry(name, `/gallery/${name}`))));
  });
  return { ...page(parts), appBar: topBar([heading('Components')]) };
}

function page(parts: readonly PageNode[]): PageDocument {
  return { type: 'page', body: [column(between(space(28), parts), { padding: 'qx-space-4' })] };
}

function entry(text: string, address: string): PageNode {
  return node('listItem', {
    text,
    trailingIcon: { iconName: 'chevron_right' },
    onPressed: open(address),
    last: true,
  });
}

function capitalized(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1);
}
