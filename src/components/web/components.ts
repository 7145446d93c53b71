import { undrawn } from '../../engine/nodes/component';
import { WebViewDefinition } from './definitions';

export const components = {
  webView: undrawn(WebViewDefinition),
};
