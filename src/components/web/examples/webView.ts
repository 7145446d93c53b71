/*
 * Holds sample documents for the web view, each under a title that tells what it shows. `framed`
 * puts the web view into a container of fixed height. The last example does without it: its host
 * is not allowed, so only the fallback column is drawn.
 */
import {
  column,
  type Examples,
  node,
  note,
  openPageAction,
  postAction,
  text,
  verticalSpace,
} from '../../../../sample-backend/nodes';

export const about =
  "Shows a web page inside a page of the app. Only the hosts that the document allows are shown. The web page can't change the app, but it can send messages to it.";

/**
 * These paths resolve to the app's own origin, which success and error URLs, deep links and
 * scripts depend on.
 */
const payment = '/api/web/payment.html';
const terms = '/api/web/terms.html';

const framed = (parameters: object) => node('container', { height: 360, child: node('webView', { ...parameters }) });

/**
 * The script example sets no `loopWaitMs`, so each run comes after 800 milliseconds, until the
 * heading is exactly "Paid".
 */
export const examples: Examples = {
  'A payment that ends at a success or an error URL': framed({
    url: payment,
    successUrl: `${payment}?payment=confirmed`,
    successAction: { type: 'get', url: '/api/payment/state' },
    errorUrl: `${payment}?payment=declined`,
    errorAction: { type: 'get', url: 'action:close_page' },
  }),
  'Messages from the web page': framed({
    url: `${terms}#end`,
    javascriptChannels: [
      { name: 'terms', allowedOriginRules: ['*'], onMessageReceived: postAction('/api/terms/agree') },
    ],
  }),
  'With navigation buttons': framed({
    url: payment,
    allowNavigationControls: true,
  }),
  'Links that open pages of the app': framed({ url: `${terms}#fresh`, allowedDeepLinks: ['/product'] }),
  'With a script that waits for a text': framed({
    url: payment,
    jsVanillaEvaluator: {
      jsVanillaCode: 'document.querySelector("h1").textContent',
      toFind: 'Paid',
      loop: true,
      whenFind: openPageAction('/thanks'),
    },
  }),
  'Instead of a page whose host is not allowed': node('webView', {
    url: payment,
    allowedUrlDomain: false,
    onNotAllowedWidget: column([
      text('This page can’t be opened here.'),
      verticalSpace(4),
      note('Ask us if you need it.'),
    ]),
  }),
};
