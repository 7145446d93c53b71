import { column, type Examples, node, note, open, send, space, text } from '../../../../sample-backend/nodes';

export const about =
  'A web page in a page of the app. Only the hosts that the document allows are shown, and the page can neither reach into the app nor lead away from it. It talks to the app by parent.postMessage({ channel, message }), or { handler } for a handler.';

const payment = '/api/web/payment.html';
const terms = '/api/web/terms.html';

const framed = (parameters: object) => node('container', { height: 360, child: node('webView', { ...parameters }) });

export const examples: Examples = {
  'A payment that tells how it went by the address that it leads to': framed({
    url: payment,
    successUrl: `${payment}?payment=confirmed`,
    successAction: { type: 'get', url: '/api/payment/state' },
    errorUrl: `${payment}?payment=declined`,
    errorAction: { type: 'get', url: 'action:close_page' },
  }),
  'A message on a channel': framed({
    url: `${terms}#end`,
    javascriptChannels: [{ name: 'terms', allowedOriginRules: ['*'], onMessageReceived: send('/api/terms/agree') }],
  }),
  'With buttons to go back, to load it again and to close the page': framed({
    url: payment,
    allowNavigationControls: true,
  }),
  'Links that open pages of the app': framed({ url: `${terms}#fresh`, allowedDeepLinks: ['/product'] }),
  'A script looks for a text in the page until it is there': framed({
    url: payment,
    jsVanillaEvaluator: {
      jsVanillaCode: 'document.querySelector("h1").textContent',
      toFind: 'Paid',
      loop: true,
      whenFind: open('/thanks'),
    },
  }),
  'In place of a page whose host is not allowed': node('webView', {
    url: payment,
    allowedUrlDomain: false,
    onNotAllowedWidget: column([text('This page can’t be opened here.'), space(4), note('Ask us if you need it.')]),
  }),
};
