import { signInButton } from '../accountPage';
import { homeCountryByPhone } from '../identity/signing';
import { column, heading, node, openPageAction, type PageDocument, type PageNode, verticalSpace } from '../nodes';
import { bottomBar, listCard, listItem, section, topBar } from '../parts';
import type { ShopRequest } from '../shopRequest';
import { countries, languages } from './markets';

/**
 * The page for choosing language and country. The app starts with it if the shop doesn't support the phone's language
 * or country.
 */
export function languageAndCountryPage(request: ShopRequest): PageDocument {
  const { language, fields, phoneId, visitor } = request;
  // The notice about the account's country only appears right after a failed sign-in, because somebody else may use the
  // phone later.
  const accountCountry = fields.after === 'sign-in' && !visitor ? homeCountryByPhone.get(phoneId) : undefined;
  return {
    type: 'page',
    appBar: topBar('Language and country', []),
    body: [
      column(
        [
          ...(accountCountry ? [accountCountryNotice(accountCountry, request), verticalSpace(28)] : []),
          section('Language', optionList(languages, language, 'language')),
          verticalSpace(28),
          section('Country', optionList(countries, fields.country, 'country')),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
    bottomBar: bottomBar(
      node('button', { text: 'Start shopping', size: 'large', shrinkWrapText: false, onTap: openPageAction('/home') }),
    ),
  };
}

/** A notice for shoppers who could not sign in because their account belongs to another country. */
function accountCountryNotice(accountCountry: string, request: ShopRequest): PageNode {
  const name = countries[accountCountry];
  const changeCountryButton = {
    text: `Go to ${name}`,
    size: 'large',
    shrinkWrapText: false,
    onTap: { type: 'get', url: 'action:change_country', parameters: { country: accountCountry, skeleton: 'spinner' } },
  };
  return node('card', {
    bottomPadding: 0,
    child: column([
      heading(`Your account belongs to ${name}`),
      verticalSpace(16),
      request.fields.country === accountCountry ? signInButton(request) : node('button', changeCountryButton),
    ]),
  });
}

function optionList(names: Readonly<Record<string, string>>, chosen: string | undefined, kind: 'language' | 'country') {
  const rows = Object.entries(names).map(([code, name]) => {
    const parameters = {
      text: name,
      selected: code === chosen,
      ...(code === chosen && { trailingIcon: { iconName: 'check' } }),
      onPressed: { type: 'get', url: `action:change_${kind}`, parameters: { [kind]: code, skeleton: 'spinner' } },
    };
    return listItem(parameters, code);
  });
  return listCard(rows);
}
