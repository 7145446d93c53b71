import { undrawn } from '../../engine/nodes/component';
import { WebViewDefinition } from './definitions';

export const webComponents = {
  webView: undrawn(WebViewDefinition),
};
