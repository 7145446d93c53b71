import { signInButton } from '../accountPage';
import type { Call } from '../call';
import { homes } from '../identity/signing';
import { column, heading, node, open, type PageNode, space } from '../nodes';
import { bottomBar, list, section, topBar } from '../parts';
import { countries, languages } from './markets';

/** Where people choose their language and country. The app begins here when it knows neither that the shop has. */
export function languagesPage(call: Call) {
  const { language, fields, phone, visitor } = call;
  // Whoever comes by themselves may be the next person on this phone.
  const home = fields.after === 'sign-in' && !visitor ? homes.get(phone) : undefined;
  return {
    type: 'page',
    appBar: topBar('Language and country', []),
    body: [
      column(
        [
          ...(home ? [wayHome(home, call), space(28)] : []),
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

/** For whoever could not sign in because their account is one of another country. */
function wayHome(home: string, call: Call): PageNode {
  const name = countries[home];
  const move = {
    text: `Go to ${name}`,
    size: 'large',
    shrinkWrapText: false,
    onTap: { type: 'get', url: 'action:change_country', parameters: { country: home, skeleton: 'spinner' } },
  };
  return node('card', {
    bottomPadding: 0,
    child: column([
      heading(`Your account belongs to ${name}`),
      space(16),
      call.fields.country === home ? signInButton(call) : node('button', move),
    ]),
  });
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
