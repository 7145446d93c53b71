import type { Call } from './call';
import { placeChoice } from './delivery';
import { node, type PageNode, send, space } from './nodes';
import { deliveryOf, withoutNumber } from './orders';
import { bottomBar, topBar } from './parts';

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
        onTap: send(`${call.origin}/api/cart/street`),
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
      validators: [{ required: 'How can the courier reach you?' }],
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
  const about = {
    context: { id: 'address', contextData: [{ path: 'street', value: street }] },
    keyboardType: 'streetAddress',
    validators: [{ required: 'Where shall we deliver?' }, { [withoutNumber]: 'The number of the house is missing.' }],
  };
  return [
    field(call, 'street', 'Street and number', { value: street, reactivePath: 'street' }, about),
    placeChoice(call, street),
  ];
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
