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
import { bottomBar, buttonPropertiesWithSpinner, topBar } from './parts';
import type { ShopRequest, ShopResponse } from './shopRequest';
import { exactMatchPattern } from './words';

/**
 * The page on which the shopper enters the delivery address. It opens when the shopper taps the street on the home page
 * or in the cart. The checkout has its own copy of the address field.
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
        ...buttonPropertiesWithSpinner('deliver-here', postAction(`${request.baseUrl}/api/cart/street`)),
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
 * The street field, and a map on which the shopper can choose the street instead. Responses can change the text of the
 * field, because the text is bound to the page's state "address".
 */
function streetFields(request: ShopRequest): PageNode[] {
  const { street } = loadDeliveryDetailsWithAvailableTime(request);
  const fault = findStreetError(street);
  const rules = createStreetRules(street, fault);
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
 * Returns the changes to the page's state with which a response shows an error below the address field. If the stored
 * street is valid, the changes remove the error.
 */
export function createStreetErrorAndRuleUpdates(request: ShopRequest) {
  const { street } = loadDeliveryDetailsWithAvailableTime(request);
  const fault = findStreetError(street);
  return [setEntry('address', 'fault', fault), setEntry('address', 'rules', createStreetRules(street, fault))];
}

/** Returns an error text if the town has no street with this name, or else an empty text. */
function findStreetError(street: string): string {
  const isKnown = street === '' || findKnownStreetIn(street);
  return isKnown ? '' : `Port Linden has no such street. Did you mean ${findMostSimilarStreet(street)}?`;
}

/**
 * Returns the rules with which the app validates the street field. The app doesn't know which streets exist. So if the
 * stored street doesn't exist, an additional rule rejects exactly this text, and the shopper can't order with it.
 * `error` is the result of `findStreetError`.
 */
function createStreetRules(street: string, error: string): readonly object[] {
  return [
    { required: 'Where shall we deliver?' },
    { [streetWithoutNumberPattern]: 'The number of the house is missing.' },
    ...(error ? [{ [exactMatchPattern(street)]: error }] : []),
  ];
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

/**
 * POST /api/place: saves the address that is nearest to the position selected on the map, and shows it in the form.
 */
export function saveStreetFromMap(request: ShopRequest): ShopResponse {
  const { latitude, longitude } = request.fields;
  const street = findNearestAddress({ latitude: Number(latitude), longitude: Number(longitude) });
  storeDeliveryDetails(request, { street });
  return {
    action: {
      closeModal: true,
      reactions: [setEntry('address', 'street', street), ...createStreetErrorAndRuleUpdates(request)],
    },
  };
}

function tileUrls({ baseUrl }: ShopRequest) {
  const templateFor = (colorScheme: string) => `${baseUrl}/api/map/${colorScheme}/{z}/{x}/{y}.svg`;
  return { urlTemplate: templateFor('light'), darkModeUrlTemplate: templateFor('dark') };
}
