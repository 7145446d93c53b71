// The backend of a paint shop. It was written only from the manual, to find out whether the manual is sufficient.
import { randomUUID } from 'node:crypto';
import { createAppFileReader } from './app.mjs';
import { createAuthorizationServer, findAccountIdByToken } from './authorizationServer.mjs';
import { createCartPage, createCartUpdates, createOrdersPage, signInPage } from './cartPage.mjs';
import { replaceNode, set } from './documents.mjs';
import { calculatePrice, calculateSum, colours, extras, finishes, vouchers } from './goods.mjs';
import { createAddButton, createCartLabel, createPaintPage } from './paintPage.mjs';
import { serve } from './server.mjs';

const createCustomer = () => ({
  lines: [],
  day: '',
  payment: 'Card',
  call: 'false',
  voucher: '',
  nextOrder: randomUUID(),
  orders: [],
  keys: new Set(),
});

const showError = (message) => ({ action: { overlayMessage: { type: 'banner', style: 'error', message } } });
const changed = { action: { reload: true, message: 'Something has changed. Please look again' } };

function configuration() {
  const routes = ['/paint', '/cart', '/orders'].map((path) => {
    return { path, url: path, processedUrl: `/api${path}`, private: false, type: 'core' };
  });
  const settingsWithFirstPage = [
    'initialPublic',
    'initialPrivate',
    'initialPublicConfig',
    'reauthRoute',
    'offlineData',
    'onboardingRoute',
  ];
  const save = {
    routes,
    ...Object.fromEntries(settingsWithFirstPage.map((name) => [name, '/paint'])),
    availableCountries: ['US'],
    availableLanguages: ['en-US'],
    preferences: { 'persistent:track_permission': 'disabled' },
  };
  return { action: { save } };
}

/** Requests that don't need a signed-in customer. */
const publicResponses = {
  'GET /api/daz-uvuzudiz/config/core': configuration,
  'POST /api/flags': () => ({ auth: { variables: { auth: { tenant: 'paint', client_id: 'paint-app' } } } }),
  'GET /api/paint': ({ customer }) => createPaintPage(customer),
  'GET /api/cart': ({ customer }) => (customer ? createCartPage(customer) : { render: [signInPage] }),
  'GET /api/orders': ({ customer }) => (customer ? createOrdersPage(customer) : { render: [signInPage] }),
};

/** Requests that need a signed-in customer. */
const privateResponses = {
  'POST /api/cart/add': ({ customer, fields }) => {
    const { key, colour, finish } = fields;
    const withExtras = Object.keys(extras).filter((id) => fields[id] === 'true');
    // The app may send the same key with another paint, if the shopper changes the paint before the response brings a
    // new button. So the id contains the paint, too.
    const id = [key, colour, finish, fields.litres, ...withExtras].join('-');
    const line = { id, colour, finish, litres: Number(fields.litres), withExtras, amount: 1 };
    if (!colours[colour] || !finishes[finish] || !(line.litres > 0))
      return showError('Please choose a colour and a finish.');
    // If the page showed another price than the shop calculates, the customer is asked to look again.
    if (calculatePrice(line) !== Number(fields.total)) return changed;
    if (!customer.keys.has(id)) customer.lines.push(line);
    customer.keys.add(id);
    return {
      action: {
        message: 'It is in your cart',
        cleanAllCache: true,
        reactions: [set('cart', 'label', createCartLabel(customer))],
        partialUpdates: [replaceNode(createAddButton())],
      },
    };
  },

  'POST /api/cart/amount': ({ customer, fields }) => {
    const line = customer.lines.find(({ id }) => id === fields.line);
    if (!line) return changed;
    line.amount = Number(fields.quantity);
    return { action: createCartUpdates(customer) };
  },
  'POST /api/cart/day': ({ customer, fields }) => {
    customer.day = fields.date.slice(0, 10);
    return { action: { ...createCartUpdates(customer), closePage: true } };
  },
  'POST /api/cart/payment': ({ customer, fields }) => {
    customer.payment = fields.selectedItem;
    return { action: { reload: true } };
  },
  'POST /api/cart/call': ({ customer, fields }) => {
    customer.call = fields.value;
    return {};
  },
  'POST /api/cart/voucher': ({ customer, fields }) => {
    if (!vouchers[fields.code]) return { action: { reactions: [set('voucher', 'wrong', 'We know no such voucher')] } };
    customer.voucher = fields.code;
    return createCartPage(customer);
  },
  'POST /api/cart/order': ({ customer, fields }) => {
    const isRepeatedRequest = customer.orders.some(({ key }) => key === fields.key);
    if (isRepeatedRequest) return showOrders;
    // The app sends the chosen options of a dropdown as a list, such as "[hill]".
    const branch = (fields.branch ?? '').replace(/[[\]]/g, '');
    if (!branch) return showOrderError('Where do you collect it?');
    if (!customer.day) return showOrderError('On which day do you come?');
    const hasCurrentValues = Number(fields.sum) === calculateSum(customer) && fields.day === customer.day;
    if (!hasCurrentValues) return changed;
    storeOrder(customer, branch, fields);
    return showOrders;
  },
};

const showOrders = { action: { goTo: '/orders', closePage: true, cleanStack: true } };

/** Shows why an order can't be placed, and ends the loading state of the order button. */
const showOrderError = (message) => ({
  action: { ...showError(message).action, reactions: [set('order', 'loading', false)] },
});

/** Stores the content of the cart as an order. The customer continues with an empty cart. */
function storeOrder(customer, branch, { key, payment, call, note = '' }) {
  const { lines, day, voucher } = customer;
  const sum = calculateSum(customer);
  customer.orders.push({ at: Date.now(), key, sum, lines, day, payment, call, voucher, branch, note });
  Object.assign(customer, { lines: [], day: '', voucher: '', nextOrder: randomUUID() });
}

/**
 * Starts the shop. `app` reads the files of the built app, and `tokens` are the options of the authorization server.
 */
export async function startShop({ app, port, tokens }) {
  const customers = new Map();
  const authorizationServer = createAuthorizationServer(tokens);

  function answer({ method, path, origin, fields, headers }) {
    const [, journey, task] = /^\/api\/identity\/paint\/(\w+)\/oauth2\/v2\.0\/(\w+)$/.exec(path) ?? [];
    if (task === 'authorize') return [200, authorizationServer.authorize(fields)];
    if (task) return authorizationServer[task](fields, `${origin}/api/identity/paint/${journey}`);

    const token = headers['x-token'];
    const accountId = token && findAccountIdByToken(token);
    if (accountId && !customers.has(accountId)) customers.set(accountId, createCustomer());
    const endpoint = `${method} ${path}`;
    // After a response with 401, the app refreshes its token and repeats the request.
    const hasExpiredToken = token && !accountId;
    const needsSignIn = !token && privateResponses[endpoint];
    if (hasExpiredToken || needsSignIn) return [401, {}];
    const respond = publicResponses[endpoint] ?? privateResponses[endpoint];
    return respond ? [200, respond({ customer: customers.get(accountId), fields })] : [404, {}];
  }

  return { customers, ...(await serve({ app, answer, port })) };
}

if (import.meta.url === `file://${process.argv[1]}`) {
  const app = createAppFileReader(process.env.URL);
  console.log((await startShop({ app, port: process.env.PORT ?? 8000 })).url);
}
