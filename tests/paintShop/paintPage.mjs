// The page on which a paint is mixed. The page calculates the price itself, without requests.
import { randomUUID } from 'node:crypto';
import {
  button,
  column,
  follow,
  form,
  internal,
  node,
  open,
  post,
  set,
  state,
  text,
  trayOpener,
} from './documents.mjs';
import { colours, extras, finishes, maxLitres } from './goods.mjs';

/**
 * These are keys into `colours` and `finishes`. They preselect the options and also supply the
 * first prices in the state, so both must exist in the goods, and the selection and the price
 * agree from the start.
 */
const chosenFirst = { colour: 'sky', finish: 'matt' };

/** (price of the colour + price of the finish) * litres + extras */
const calculate = internal({
  mathematicalReactions: [
    { targetId: 'paint', path: 'ofColour', operation: 'sum', value: '[path:ofFinish]', tempVarName: 'litre' },
    { targetId: 'paint', path: 'litres', operation: 'multiply', value: '[var:litre]', tempVarName: 'paint' },
    { targetId: 'paint', path: 'ofRoller', operation: 'sum', value: '[var:paint]', tempVarName: 'withRoller' },
    { targetId: 'paint', path: 'ofTape', operation: 'sum', value: '[var:withRoller]', tempVarName: 'total' },
  ],
  reactions: [set('paint', 'total', '[var:total]')],
});
/**
 * A change to any of the five inputs repeats the whole calculation. With prices 10 and 2, 3
 * litres, a roller for 5 and no tape, it gives (10 + 2) * 3 + 5 + 0 = 41. `total` is not observed,
 * because `calculate` writes it and would trigger itself.
 */
const stateObservers = ['ofColour', 'ofFinish', 'litres', 'ofRoller', 'ofTape'].map((pathToListen) => ({
  pathToListen,
  // An observer needs a condition. This one is always true, as there is at least one litre.
  logicReactions: [{ targetId: 'paint', path: 'litres', operation: 'gte', value: 1, whenTrue: calculate }],
}));

/**
 * No observer has run yet, so the first total is set directly. The colour price alone is right
 * only while the first finish costs nothing, with one litre and no extras. The shop compares the
 * total it receives with its own price and refuses the paint if they differ.
 */
const context = state('paint', {
  ofColour: colours[chosenFirst.colour].price,
  ofFinish: finishes[chosenFirst.finish].price,
  litres: 1,
  ofRoller: 0,
  ofTape: 0,
  total: colours[chosenFirst.colour].price,
});
/**
 * This updates only the price part. The shop gets the choice itself from the form fields and
 * calculates the price again from them.
 */
const setPaintState = (path, value) => internal({ reactions: [set('paint', path, value)] });

const colour = node('optionSelectGroup', {
  semanticLabel: 'Colour',
  selectedValue: chosenFirst.colour,
  children: Object.entries(colours).map(([value, { name, price }]) =>
    node('optionSelect', {
      child: text(`${name}, $${price} a litre`),
      value,
      formId: 'colour',
      shrinkWrap: false,
      onTap: setPaintState('ofColour', price),
    }),
  ),
});

/** Changes the litres by one, within the limits. */
const litresBy = (operation, within, limit) =>
  internal({
    logicReactions: [
      {
        targetId: 'paint',
        path: 'litres',
        operation: within,
        value: limit,
        whenTrue: internal({
          mathematicalReactions: [{ targetId: 'paint', path: 'litres', operation, value: 1, tempVarName: 'next' }],
          reactions: [set('paint', 'litres', '[var:next]')],
        }),
      },
    ],
  });
/**
 * The limits are checked before the step: minus works from 2 down to 1 and then does nothing, and
 * plus stops at `maxLitres`. This keeps the observers' condition of at least one litre true.
 */
const litres = node('row', {
  paddingTop: 'qx-space-4',
  children: [
    node('expanded', { child: text('Litres') }),
    node(
      'quantifier',
      {
        context,
        value: follow('litres', 1),
        onMinusPressed: litresBy('subtract', 'gt', 1),
        onPlusPressed: litresBy('sum', 'lt', maxLitres),
      },
      'litres',
    ),
  ],
});

const finish = node('radioGroup', {
  formId: 'finish',
  groupValue: chosenFirst.finish,
  semanticLabel: 'Finish',
  radios: Object.entries(finishes).map(([value, { name, price }]) => ({
    value,
    label: price ? `${name}, $${price} a litre more` : name,
    selectedValue: '',
    onChanged: setPaintState('ofFinish', price),
  })),
});

const tools = node(
  'tray',
  {
    trayType: 'fixedHeader',
    title: 'What else do you need?',
    child: trayOpener('Roller and tape'),
    content: column(
      Object.entries(extras).map(([id, { name, price }]) => {
        // An extra that is new in the goods also needs an entry here, in the state, in the
        // observed paths and in the calculation. Its price is added once, not per litre, and
        // unticking sets it back to 0.
        const entry = { roller: 'ofRoller', tape: 'ofTape' }[id];
        return node('checkbox', {
          text: `${name}, $${price}`,
          formId: id,
          onChecked: setPaintState(entry, price),
          onUnchecked: setPaintState(entry, 0),
        });
      }),
    ),
  },
  'tools',
);

/** The text of the cart button, with the number of pots. All pages show the same button. */
export const createCartLabel = ({ lines }) => {
  const amount = lines.reduce((sum, line) => sum + line.amount, 0);
  return amount ? `Cart (${amount})` : 'Cart';
};

/**
 * Each button gets its own key. With the same key, the shop would take the second pot for a repeated request and not
 * add it.
 */
export const createAddButton = () =>
  button('Add to cart', post('/api/cart/add', { fromContext: 'paint', key: randomUUID() }), { nodeId: 'add' });
const signIn = button('Sign in to buy', {
  type: 'get',
  url: 'action:open_oauth_journey',
  parameters: { journey: 'sign_in' },
});

/**
 * `customer` is undefined for a shopper who isn't signed in. The nodes above are built once and
 * shared by all responses, so they must not be changed for one customer.
 */
export function createPaintPage(customer) {
  const label = customer ? createCartLabel(customer) : 'Cart';
  const cart = node('button', {
    text: follow('label', label),
    context: { ...state('cart', { label }), keepState: true },
    size: 'small',
    variant: 'secondary',
    onTap: open('/cart'),
  });
  // The observers are attached only to this row. Without it, the total would keep its first value.
  const total = node('row', {
    stateObservers,
    context,
    children: [node('expanded', { child: text('Total in $') }), text(follow('total'), { context }, 'total')],
  });
  // The action writes the label again, so that a cart state kept from an earlier page also shows
  // the current count.
  return {
    action: { reactions: [set('cart', 'label', label)] },
    render: [
      {
        type: 'page',
        appBar: node('topNavigation', { title: 'Paint', semanticBack: 'Back', actions: customer ? [cart] : [] }),
        body: [form([colour, litres, finish, tools])],
        bottomBar: column([total, customer ? createAddButton() : signIn], { padding: 'qx-space-4' }),
      },
    ],
  };
}
