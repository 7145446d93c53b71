import { node, openPageAction, type PageDocument } from './nodes';
import { topBar } from './parts';
import type { ShopRequest } from './shopRequest';

/** The terms of delivery are a web page. Its last button sends a message to the app, which then closes the page. */
export function termsPage({ baseUrl }: ShopRequest): PageDocument {
  const url = `${baseUrl}/api/web/terms.html`;
  const closeOnMessage = {
    name: 'terms',
    allowedOriginRules: [url],
    onMessageReceived: openPageAction('action:close_page'),
  };
  return {
    type: 'page',
    appBar: topBar('Terms of delivery', []),
    physics: 'never',
    body: [node('webView', { url, javascriptChannels: [closeOnMessage], allowedDeepLinks: ['/product'] }, 'terms')],
  };
}
