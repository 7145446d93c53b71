import { node, open } from './nodes';
import { topBar } from './parts';
import type { ShopRequest } from './shopRequest';

/** The terms are a web page of their own. Its last button says that they were read, and leads back. */
export function termsPage({ origin }: ShopRequest) {
  const url = `${origin}/api/web/terms.html`;
  const read = {
    name: 'terms',
    allowedOriginRules: [url],
    onMessageReceived: open('action:close_page'),
  };
  return {
    type: 'page',
    appBar: topBar('Terms of delivery', []),
    physics: 'never',
    body: [node('webView', { url, javascriptChannels: [read], allowedDeepLinks: ['/product'] }, 'terms')],
  };
}
