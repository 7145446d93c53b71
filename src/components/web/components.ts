/*
 * Exposes the web view component under the node type that documents use.
 */
import { webView } from './webView';

export const components = { webView };
