// Short functions that create the parts of page documents.
export const node = (type, parameters, key) => ({ type, ...(key && { key }), parameters });
export const text = (words, more) => node('text', { text: words, ...more });
export const column = (children, more) =>
  node('column', { crossAxisAlignment: 'stretch', mainAxisSize: 'min', children, ...more });
export const form = (children, more) =>
  node('form', { crossAxisAlignment: 'stretch', mainAxisSize: 'min', padding: 'qx-space-4', children, ...more });
/**
 * `more` comes last, so it can override the defaults, as the voucher button does with
 * `shrinkWrapText`.
 */
export const button = (words, onTap, more) =>
  node('button', { text: words, shrinkWrapText: false, paddingTop: 'qx-space-2', onTap, ...more });
/** A list item that opens a tray. */
export const trayOpener = (words, subText) =>
  node('listItem', { text: words, subText, trailingIcon: { iconName: 'chevron_right' }, last: true });

export const open = (url) => ({ type: 'navigation', url });
export const post = (url, parameters = {}, more = {}) => ({ type: 'post', url, parameters, ...more });
export const internal = (more) => ({ type: 'internal', ...more });
/**
 * `targetId` is the ID of a `state`, and `path` one of its names.
 */
export const set = (targetId, path, value) => ({ targetId, path, expression: { operation: 'set', value } });
/**
 * Turns an object into a list of paths: `{ wrong: '' }` becomes one entry with the path "wrong".
 * `set` and `follow` refer to these paths.
 */
export const state = (id, values) => ({
  id,
  contextData: Object.entries(values).map(([path, value]) => ({ path, value })),
});
/**
 * `value` is what the property starts with, so it should agree with the initial value in the
 * `state`, as `loading` does with false.
 */
export const follow = (reactivePath, value = '') => ({ value, reactivePath });
/** Replaces the node with the same `nodeId` on the page. */
export const replaceNode = (widget) => ({ targetNodeId: widget.parameters.nodeId, widget });
