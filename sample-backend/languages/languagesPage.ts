import type { Call } from '../call';
import { column, node, open, type PageNode, space } from '../nodes';
import { bottomBar, list, section, topBar } from '../parts';
import { countries, languages } from './markets';

/** Where people choose their language and country. The app begins here when it knows neither that the shop has. */
export function languagesPage({ language, fields }: Call) {
  return {
    type: 'page',
    appBar: topBar('Language and country', []),
    body: [
      column(
        [
          section('Language', choice(languages, language, 'language')),
          space(28),
          section('Country', choice(countries, fields.country, 'country')),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
    bottomBar: bottomBar(
      node('button', { text: 'Start shopping', size: 'large', shrinkWrapText: false, onTap: open('/home') }),
    ),
  };
}

function choice(names: Readonly<Record<string, string>>, chosen: string | undefined, kind: 'language' | 'country') {
  const rows = Object.entries(names).map(
    ([code, name]): PageNode =>
      node(
        'listItem',
        {
          text: name,
          selected: code === chosen,
          ...(code === chosen && { trailingIcon: { iconName: 'check' } }),
          onPressed: { type: 'get', url: `action:change_${kind}`, parameters: { [kind]: code, skeleton: 'spinner' } },
          last: true,
        },
        code,
      ),
  );
  return list(rows);
}
