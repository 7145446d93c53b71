import { findMostSimilarStreet, findNearestAddress, findStreet, routeFromShopTo } from './map/town';
import { horizontalSpace, node, type PageNode, postAction, row, set, text, verticalSpace } from './nodes';
import {
  loadDeliveryDetails,
  shortPhoneNumberPattern,
  storeDeliveryDetails,
  streetWithoutNumberPattern,
} from './orders';
import { bottomBar, topBar, withLoadingState } from './parts';
import type { ShopRequest, ShopResponse } from './shopRequest';
import { exactMatchPattern } from './words';

/** Where the next order goes. Whoever taps on the street comes here; the checkout asks for the rest. */
export function streetPage(request: ShopRequest) {
  return {
    type: 'page',
    appBar: topBar('Where shall we deliver?', []),
    body: [
      node('form', {
        crossAxisAlignment: 'stretch',
        mainAxisSize: 'min',
        padding: 'qx-space-4',
        children: streetFields(request),
      }),
    ],
    bottomBar: bottomBar(
      node('button', {
        text: 'Deliver here',
        size: 'large',
        shrinkWrapText: false,
        ...withLoadingState('deliver-here', postAction(`${request.origin}/api/cart/street`)),
      }),
    ),
  };
}

/** Names and streets have signs that count as pictures elsewhere, such as the apostrophe of O’Hara. */
const allowEmoji = true;

/**
 * Tells the shop what has been set under a name. All else on the page comes along, and may be older than what the shop
 * knows: so it is told what this is about.
 */
export const saveFieldAction = (request: ShopRequest, fieldName: string) => ({
  ...postAction(`${request.origin}/api/cart/delivery`, { about: fieldName }),
  queue: 'delivery',
});

export function addressFields(request: ShopRequest): PageNode[] {
  const { name, phone, note } = loadDeliveryDetails(request);
  return [
    addressField(request, 'name', 'Name', name, {
      keyboardType: 'name',
      validators: [{ required: 'Tell us whose bell to ring.' }],
    }),
    ...streetFields(request),
    verticalSpace(16),
    addressField(request, 'phone', 'Phone', phone, {
      keyboardType: 'phone',
      validators: [
        { required: 'How can the courier reach you?' },
        { [shortPhoneNumberPattern]: 'This is not a whole phone number.' },
      ],
    }),
    node('inputTextArea', {
      label: 'A note for the courier',
      isRequired: false,
      optionalText: 'optional',
      formId: 'note',
      initialValue: note,
      maxCharacter: 120,
      counter: true,
      allowEmoji,
      onFocusChange: saveFieldAction(request, 'note'),
    }),
  ];
}

function streetFields(request: ShopRequest): PageNode[] {
  const { street } = loadDeliveryDetails(request);
  const { fault, rules } = validateStreet(street);
  const contextData = Object.entries({ street, fault, rules }).map(([path, value]) => ({ path, value }));
  const about = {
    context: { id: 'address', contextData },
    keyboardType: 'streetAddress',
    validators: { values: rules, reactivePath: 'rules' },
    errorText: { value: fault, reactivePath: 'fault' },
    onChanged: { type: 'internal', reactions: [set('address', 'fault', '')] },
  };
  return [
    addressField(request, 'street', 'Street and number', { value: street, reactivePath: 'street' }, about),
    mapTray(request, street),
  ];
}

/** Says at the field what is wrong with the street that the shop has been told last. */
export function streetErrorReactions(request: ShopRequest) {
  const { fault, rules } = validateStreet(loadDeliveryDetails(request).street);
  return [set('address', 'fault', fault), set('address', 'rules', rules)];
}

/** Only the shop knows which streets there are. With its rule the app leads whoever orders all the same back to the field. */
function validateStreet(street: string) {
  const isKnown = street === '' || findStreet(street);
  const fault = isKnown ? '' : `Port Linden has no such street. Did you mean ${findMostSimilarStreet(street)}?`;
  const rules = [
    { required: 'Where shall we deliver?' },
    { [streetWithoutNumberPattern]: 'The number of the house is missing.' },
    ...(fault ? [{ [exactMatchPattern(street)]: fault }] : []),
  ];
  return { fault, rules };
}

function addressField(
  request: ShopRequest,
  formId: string,
  label: string,
  initialValue: unknown,
  more: object,
): PageNode {
  return node(
    'inputText',
    {
      ...{ label, formId, initialValue, size: 'large', inputAction: 'next', paddingBottom: 'qx-space-4' },
      ...{ allowEmoji, onBlur: saveFieldAction(request, formId) },
      ...more,
    },
    formId,
  );
}

/** Lets the shopper point at the house in place of typing its address. */
function mapTray(request: ShopRequest, street: string): PageNode {
  return node(
    'tray',
    {
      trayType: 'fixedHeader',
      title: 'Where shall we deliver?',
      child: row(
        [
          node('icon', { iconName: 'map_pin' }),
          horizontalSpace(8),
          text('Choose on the map', { decorations: ['underline'] }),
        ],
        { mainAxisSize: 'min' },
      ),
      content: node(
        'maps',
        {
          center: routeFromShopTo(street || '1 Garden Street').at(-1),
          zoom: 16,
          generalMapsProviderConfig: tileUrls(request),
          mapType: 'edit',
          semanticLabel: 'The town. Move it until the pin is on your house.',
          centerPinStylesOverrides: { iconName: 'home' },
          confirmButtonText: 'Deliver here',
          onPositionConfirm: postAction(`${request.origin}/api/place`),
        },
        'place',
      ),
    },
    'choose-place',
  );
}

/** POST /api/place: the address of a place that the shopper has chosen on the map goes into the form. */
export function fillAddressFromMap(request: ShopRequest): ShopResponse {
  const { latitude, longitude } = request.fields;
  const street = findNearestAddress({ latitude: Number(latitude), longitude: Number(longitude) });
  storeDeliveryDetails(request, { street });
  return {
    action: { closeModal: true, reactions: [set('address', 'street', street), ...streetErrorReactions(request)] },
  };
}

function tileUrls({ origin }: ShopRequest) {
  const template = (look: string) => `${origin}/api/map/${look}/{z}/{x}/{y}.svg`;
  return { urlTemplate: template('light'), darkModeUrlTemplate: template('dark') };
}
