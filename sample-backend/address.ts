import type { Answer, Call } from './call';
import { addressAt, closestStreet, streetIn, wayTo } from './map/town';
import { gap, node, type PageNode, row, send, set, space, text } from './nodes';
import { deliveryOf, keepDelivery, tooShort, withoutNumber } from './orders';
import { bottomBar, busyWhile, topBar } from './parts';
import { exactly } from './words';

/** Where the next order goes. Whoever taps on the street comes here; the checkout asks for the rest. */
export function streetPage(call: Call) {
  return {
    type: 'page',
    appBar: topBar('Where shall we deliver?', []),
    body: [
      node('form', {
        crossAxisAlignment: 'stretch',
        mainAxisSize: 'min',
        padding: 'qx-space-4',
        children: streetFields(call),
      }),
    ],
    bottomBar: bottomBar(
      node('button', {
        text: 'Deliver here',
        size: 'large',
        shrinkWrapText: false,
        ...busyWhile('deliver-here', send(`${call.origin}/api/cart/street`)),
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
export const keepChoice = (call: Call, about: string) => ({
  ...send(`${call.origin}/api/cart/delivery`, { about }),
  queue: 'delivery',
});

export function addressFields(call: Call): PageNode[] {
  const { name, phone, note } = deliveryOf(call);
  return [
    field(call, 'name', 'Name', name, {
      keyboardType: 'name',
      validators: [{ required: 'Tell us whose bell to ring.' }],
    }),
    ...streetFields(call),
    space(16),
    field(call, 'phone', 'Phone', phone, {
      keyboardType: 'phone',
      validators: [{ required: 'How can the courier reach you?' }, { [tooShort]: 'This is not a whole phone number.' }],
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
      onFocusChange: keepChoice(call, 'note'),
    }),
  ];
}

function streetFields(call: Call): PageNode[] {
  const { street } = deliveryOf(call);
  const { fault, rules } = lookAt(street);
  const contextData = Object.entries({ street, fault, rules }).map(([path, value]) => ({ path, value }));
  const about = {
    context: { id: 'address', contextData },
    keyboardType: 'streetAddress',
    validators: { values: rules, reactivePath: 'rules' },
    errorText: { value: fault, reactivePath: 'fault' },
    onChanged: { type: 'internal', reactions: [set('address', 'fault', '')] },
  };
  return [
    field(call, 'street', 'Street and number', { value: street, reactivePath: 'street' }, about),
    placeChoice(call, street),
  ];
}

/** Says at the field what is wrong with the street that the shop has been told last. */
export function sayAtStreet(call: Call) {
  const { fault, rules } = lookAt(deliveryOf(call).street);
  return [set('address', 'fault', fault), set('address', 'rules', rules)];
}

/** Only the shop knows which streets there are. With its rule the app leads whoever orders all the same back to the field. */
function lookAt(street: string) {
  const isKnown = street === '' || streetIn(street);
  const fault = isKnown ? '' : `Port Linden has no such street. Did you mean ${closestStreet(street)}?`;
  const rules = [
    { required: 'Where shall we deliver?' },
    { [withoutNumber]: 'The number of the house is missing.' },
    ...(fault ? [{ [exactly(street)]: fault }] : []),
  ];
  return { fault, rules };
}

function field(call: Call, formId: string, label: string, initialValue: unknown, more: object): PageNode {
  return node(
    'inputText',
    {
      ...{ label, formId, initialValue, size: 'large', inputAction: 'next', paddingBottom: 'qx-space-4' },
      ...{ allowEmoji, onBlur: keepChoice(call, formId) },
      ...more,
    },
    formId,
  );
}

/** Lets the shopper point at the house in place of typing its address. */
function placeChoice(call: Call, street: string): PageNode {
  return node(
    'tray',
    {
      trayType: 'fixedHeader',
      title: 'Where shall we deliver?',
      child: row(
        [node('icon', { iconName: 'map_pin' }), gap(8), text('Choose on the map', { decorations: ['underline'] })],
        { mainAxisSize: 'min' },
      ),
      content: node(
        'maps',
        {
          center: wayTo(street || '1 Garden Street').at(-1),
          zoom: 16,
          generalMapsProviderConfig: tiles(call),
          mapType: 'edit',
          semanticLabel: 'The town. Move it until the pin is on your house.',
          centerPinStylesOverrides: { iconName: 'home' },
          confirmButtonText: 'Deliver here',
          onPositionConfirm: send(`${call.origin}/api/place`),
        },
        'place',
      ),
    },
    'choose-place',
  );
}

/** POST /api/place: the address of a place that the shopper has chosen on the map goes into the form. */
export function choosePlace(call: Call): Answer {
  const { latitude, longitude } = call.fields;
  const street = addressAt({ latitude: Number(latitude), longitude: Number(longitude) });
  keepDelivery(call, { street });
  return { action: { closeModal: true, reactions: [set('address', 'street', street), ...sayAtStreet(call)] } };
}

function tiles({ origin }: Call) {
  const template = (look: string) => `${origin}/api/map/${look}/{z}/{x}/{y}.svg`;
  return { urlTemplate: template('light'), darkModeUrlTemplate: template('dark') };
}
