/*
 * Holds the topics that aren't components: the page, the node, the action and the backend's
 * answer. Each entry pairs its text and sample documents with a function that builds tables from
 * the engine's own record definitions, so the tables follow those definitions while the text is
 * kept by hand. The helpers at the top build the parts that several examples share.
 */
import { type Examples, node, send, set, text, wrap } from '../sample-backend/nodes';
import { CallParameters, CompanionParameters } from '../src/engine/actions/callParameters';
import { ActionDefinition } from '../src/engine/actions/records';
import { ActionResponse } from '../src/engine/actions/response';
import { NodeDefinition } from '../src/engine/nodes/node';
import { PageScaffold } from '../src/engine/pages/scaffold';
import { AppConfiguration } from '../src/network/configuration';
import type { Fields, RecordType } from '../src/records/record';
import { type Table, tablesOf } from './tables';

/**
 * `tables` is a function, so the tables are built when a topic asks for them and not when this
 * module loads. The examples are built at once.
 */
interface Basic {
  readonly about: string;
  readonly examples: Examples;
  readonly tables: () => readonly Table[];
}

/**
 * The context that the examples about state share. `size` starts as "Small", and a text with the
 * `reactivePath` "size" shows it. The id has to match the one that `choice` passes to `set`.
 */
const order = { id: 'order', contextData: [{ path: 'size', value: 'Small' }] };

/**
 * Makes a button whose label is also the value it stores. Tapping `choice('Large')` sets `size` in
 * the context "order" to "Large", so the text beside it changes from "Small" to "Large". The type
 * "internal" keeps this on the page, without a request.
 */
const choice = (size: string) =>
  node('button', { text: size, size: 'small', onTap: { type: 'internal', reactions: [set('order', 'size', size)] } });

/** What pages are made of besides components. */
export const basics: Readonly<Record<string, Basic>> = {
  page: {
    about:
      'A page is the root of a document. Its body scrolls, and the bars above and below it stay. The backend answers the address of a page with {"render": [page]}.',
    examples: {
      'A body between two bars': {
        type: 'page',
        appBar: node('container', { padding: 16, color: 'qx-custom-component-surface', child: text('Your order') }),
        body: [text('It arrives in 25 minutes.', { padding: 'qx-space-4' })],
        bottomBar: node('button', {
          text: 'Track it',
          shrinkWrapText: false,
          padding: 'qx-space-4',
          onTap: { type: 'navigation', url: '/track' },
        }),
      },
    },
    tables: () => tablesOf(anyRecord(PageScaffold)),
  },
  node: {
    about:
      'A node draws one component. The type names it, the parameters are its properties, and the key is the name by which tests and other parts of the page know it. A component that can’t be read is left out, and the console says why.',
    examples: {
      'A text': node('text', { text: 'Free delivery today' }, 'offer'),
      'A text that follows the state of the page': node('text', {
        text: { value: '', reactivePath: 'size' },
        context: order,
      }),
    },
    tables: () => tablesOf(anyRecord(NodeDefinition)),
  },
  action: {
    about:
      'An action says what a tap does: open a page, ask the backend for something, change the state of the page. Tap an example, and you see what it would send. What changes something at the backend goes out in turn, each call after the answer to the one before. A second tap sends nothing while a call with the same content is on its way, unless the tap itself counts something on the page.',
    examples: {
      'Opens a page': node('button', { text: 'Show the cart', onTap: { type: 'navigation', url: '/cart' } }),
      'Asks the backend': node('button', {
        text: 'Add',
        onTap: send('/api/cart/change', { identifier: 'cola', quantity: '1' }),
      }),
      'Changes the state that a text follows': wrap([
        choice('Small'),
        choice('Large'),
        node('text', { text: { value: '', reactivePath: 'size' }, context: order }),
      ]),
    },
    // Three records end up in one flat list: the action itself first, then the two that describe
    // its `parameters`. The last argument names that place in the document, so a reader can tell
    // these tables from those of the action.
    tables: () => [
      ...tablesOf(anyRecord(ActionDefinition)),
      ...[CallParameters, CompanionParameters].flatMap((table) => tablesOf(anyRecord(table), undefined, 'parameters')),
    ],
  },
  answer: {
    about:
      'What the backend answers to an action. It can bring a page, change parts of the one on screen and its state, say something, and lead on: {"action": {"message": "Thank you!", "goTo": "/orders"}}. It replaces nothing that the shopper has changed since it was asked for. What has the wrong kind, there or in the frame of a page, counts as not given: the browser’s console says which field it was, and the rest holds.',
    examples: {},
    // The configuration is listed with the answers because it arrives as one, with its fields
    // under `action.save`.
    tables: () => [
      ...tablesOf(anyRecord(ActionResponse)),
      ...tablesOf(anyRecord(AppConfiguration), undefined, 'action.save'),
    ],
  },
};

/**
 * Changes only the static type and returns the same object, so that records with different fields
 * can all go to `tablesOf`. Because any object is accepted, the compiler won't notice an argument
 * that isn't a record, and callers have to pass a real one.
 */
function anyRecord(record: object): RecordType<Fields> {
  return record as RecordType<Fields>;
}
