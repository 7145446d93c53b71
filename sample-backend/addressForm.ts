import { findKnownStreetIn, findMostSimilarStreet, findNearestAddress, routeFromShopTo } from './map/town';
import {
  bindToEntry,
  declareState,
  horizontalSpace,
  node,
  type PageDocument,
  type PageNode,
  postAction,
  row,
  setEntry,
  text,
  verticalSpace,
} from './nodes';
import {
  loadDeliveryDetailsWithAvailableTime,
  shortPhoneNumberPattern,
  storeDeliveryDetails,
  streetWithoutNumberPattern,
} from './orders';
import { bottomBar, startLoadingOnTapProperties, topBar } from './parts';
import type { ShopRequest, ShopResponse } from './shopRequest';
import { exactMatchPattern } from './words';

/**
 * The page for the delivery address. It opens when the shopper taps on the street on the home page or in the cart. The
 * checkout also contains the address field.
 */
export function deliveryAddressPage(request: ShopRequest): PageDocument {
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
        ...startLoadingOnTapProperties('deliver-here', postAction(`${request.baseUrl}/api/cart/street`)),
      }),
    ),
  };
}

/**
 * Without this setting, the app would remove curly apostrophes together with emojis, and Mr. O’Hara could not type his
 * name.
 */
const allowEmoji = true;

/**
 * Returns an action that saves one field of the checkout. Its request contains all fields of the page, and some of them
 * may be older than the stored ones. So `about` names the field that has changed, and the backend ignores all others.
 */
export const saveFieldAction = (request: ShopRequest, fieldName: string) => ({
  ...postAction(`${request.baseUrl}/api/cart/delivery`, { about: fieldName }),
  queue: 'delivery',
});

export function deliveryDetailsFields(request: ShopRequest): PageNode[] {
  const { name, phone, note } = loadDeliveryDetailsWithAvailableTime(request);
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

/**
 * The street field, and a map on which the shopper can choose the street instead. Responses change the text of the
 * field through the state "address".
 */
function streetFields(request: ShopRequest): PageNode[] {
  const { street } = loadDeliveryDetailsWithAvailableTime(request);
  const { fault, rules } = findStreetErrorAndRules(street);
  const streetField = addressField(request, 'street', 'Street and number', bindToEntry('street', street), {
    context: declareState('address', { street, fault, rules }),
    keyboardType: 'streetAddress',
    validators: bindToEntry('rules', rules),
    errorText: bindToEntry('fault', fault),
    // The error disappears as soon as the shopper corrects the street.
    onChanged: { type: 'internal', reactions: [setEntry('address', 'fault', '')] },
  });
  return [streetField, mapTray(request, street)];
}

/**
 * Returns state changes for a response. They show an error below the address field, or remove the error if the stored
 * street is valid.
 */
export function createStateUpdatesForStreetError(request: ShopRequest) {
  const { fault, rules } = findStreetErrorAndRules(loadDeliveryDetailsWithAvailableTime(request).street);
  return [setEntry('address', 'fault', fault), setEntry('address', 'rules', rules)];
}

/**
 * Returns the error text for a street, and validation rules for the app. The app doesn't know which streets exist. So
 * if the backend doesn't know this street, one of the rules rejects its name. When the shopper taps "Place order", the
 * app then leads them back to the field.
 */
function findStreetErrorAndRules(street: string) {
  const isKnown = street === '' || findKnownStreetIn(street);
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
  parameters: object,
): PageNode {
  return node(
    'inputText',
    {
      label,
      formId,
      initialValue,
      allowEmoji,
      size: 'large',
      inputAction: 'next',
      paddingBottom: 'qx-space-4',
      onBlur: saveFieldAction(request, formId),
      ...parameters,
    },
    formId,
  );
}

/** A tray with a map, on which the shopper can select a house instead of typing its address. */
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
          onPositionConfirm: postAction(`${request.baseUrl}/api/place`),
        },
        'place',
      ),
    },
    'choose-place',
  );
}

/** POST /api/place: fills in the form with the address that is nearest to the position selected on the map. */
export function saveAndFillAddressFromMap(request: ShopRequest): ShopResponse {
  const { latitude, longitude } = request.fields;
  const street = findNearestAddress({ latitude: Number(latitude), longitude: Number(longitude) });
  storeDeliveryDetails(request, { street });
  return {
    action: {
      closeModal: true,
      reactions: [setEntry('address', 'street', street), ...createStateUpdatesForStreetError(request)],
    },
  };
}

function tileUrls({ baseUrl }: ShopRequest) {
  const templateFor = (colorScheme: string) => `${baseUrl}/api/map/${colorScheme}/{z}/{x}/{y}.svg`;
  return { urlTemplate: templateFor('light'), darkModeUrlTemplate: templateFor('dark') };
}
