// A complete shop. Run `npm run build`, and then `node gallery/smallestShop.mjs`.
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';

/** The folder with the built app. */
const app = process.env.APP ?? new URL('../dist', import.meta.url).pathname;
/** The pizzas with their prices in cents. */
const pizzas = { Margherita: 900, Funghi: 1050, Diavola: 1100 };
/** The carts, by the id of the phone. A cart contains the names of the chosen pizzas, each under a unique key. */
const carts = new Map();
const sumOf = (cart) => [...cart.values()].reduce((sum, name) => sum + pizzas[name], 0);

const formatMoney = (cents) => `$${(cents / 100).toFixed(2)}`;
const node = (type, parameters) => ({ type, parameters });
const openPage = (url) => ({ type: 'navigation', url });
const row = (words, subText, onPressed) => node('listItem', { text: words, subText, onPressed });
const button = (words, onTap) => node('button', { text: words, padding: 'qx-space-4', onTap });

function page(title, body) {
  const appBar = node('topNavigation', { title, semanticBack: 'Back' });
  return { action: { themeName: 'pizzeria' }, render: [{ type: 'page', appBar, body }] };
}

/** The pages of the shop, the page to start with, and the theme. The app requests this configuration at each start. */
function configuration() {
  const routes = ['/menu', '/pizza', '/cart'].map((path) => {
    return { path, url: path, processedUrl: `/api${path}`, private: false, type: 'core' };
  });
  const save = {
    routes,
    initialPublic: '/menu',
    initialPrivate: '/menu',
    initialPublicConfig: '/menu',
    reauthRoute: '/menu',
    offlineData: '/menu',
    onboardingRoute: '/menu',
    availableCountries: ['US'],
    availableLanguages: ['en-US'],
    themes: [{ name: 'pizzeria', tokens: { modes: { light: { qxCustomSurfacePrimary: '#b3261e' } } } }],
    // This shop shares no data with other companies, so the app doesn't ask shoppers for consent.
    preferences: { 'persistent:track_permission': 'disabled' },
  };
  return { action: { cleanAllCache: true, save } };
}

/** The functions that respond to requests, by the method and path of the request. */
const handlers = {
  'GET /api/daz-uvuzudiz/config/core': configuration,
  // The settings for sign-in and outside services. This shop uses neither.
  'POST /api/flags': () => ({ auth: { variables: {} } }),

  'GET /api/menu': () => {
    const menu = Object.entries(pizzas).map(([name, price]) =>
      row(name, formatMoney(price), openPage(`/pizza?name=${encodeURIComponent(name)}`)),
    );
    return page('Pizza', [...menu, button('Your cart', openPage('/cart'))]);
  },
  'GET /api/pizza': ({ fields: { name } }) => {
    // If a response gets lost, the browser may send the same request again. Both requests have the same key, so the pizza
    // is added only once.
    const add = { type: 'post', url: '/api/cart/add', parameters: { name, key: randomUUID() } };
    return page(name, [row('From the wood oven', formatMoney(pizzas[name])), button('Add to the cart', add)]);
  },
  'GET /api/cart': ({ cart }) => {
    if (cart.size === 0) return page('Your cart', [row('It is empty')]);
    const sum = sumOf(cart);
    const order = { type: 'post', url: '/api/cart/order', parameters: { sum: String(sum) } };
    const rows = [...cart.values()].map((name) => row(name));
    return page('Your cart', [...rows, button(`Order for ${formatMoney(sum)}`, order)]);
  },

  'POST /api/cart/add': ({ cart, fields: { name, key } }) => {
    cart.set(key, name);
    return { action: { closePage: true, message: `${name} is in your cart` } };
  },
  'POST /api/cart/order': ({ cart, fields: { sum } }) => {
    // If the cart is already empty, the browser has sent the same order twice.
    const isRepeated = cart.size === 0;
    // The cart may have changed after the shopper read the sum, for example in another tab.
    const hasCartChanged = !isRepeated && Number(sum) !== sumOf(cart);
    if (hasCartChanged) return { action: { reload: true, message: 'Your cart has changed. Please look again' } };
    cart.clear();
    return { action: { reload: true, message: 'Thank you! It is in the oven' } };
  },
};

const contentTypes = { js: 'text/javascript', css: 'text/css', svg: 'image/svg+xml', json: 'application/json' };

const server = createServer(async (request, response) => {
  const { pathname, searchParams } = new URL(request.url, 'http://localhost');
  const handler = handlers[`${request.method} ${pathname}`];
  if (handler) {
    const phoneId = request.headers['x-device-id'];
    if (!carts.has(phoneId)) carts.set(phoneId, new Map());
    const form = new URLSearchParams(await text(request));
    const document = handler({ cart: carts.get(phoneId), fields: Object.fromEntries([...searchParams, ...form]) });
    return response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(document));
  }
  // All other URLs belong to the app. URLs without a file extension are pages, so the response is index.html.
  const [, extension] = /\.(\w+)$/.exec(pathname) ?? [];
  const file = await readFile(app + (extension ? pathname : '/index.html')).catch(() => undefined);
  const contentType = extension ? (contentTypes[extension] ?? '') : 'text/html';
  response.writeHead(file ? 200 : 404, { 'content-type': contentType }).end(file);
});
server.listen(process.env.PORT ?? 8000, () => console.log(`http://localhost:${server.address().port}`));
