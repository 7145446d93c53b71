/*
 * Reads raw documents through the response schema, which fills in defaults, and checks the result
 * that a page would receive. Other tests write a response to JSON and read it back, or expect a
 * badly typed value to throw.
 */
import { expect, test } from 'vitest';
import { ActionResponse, emptyResult, failedResult, OverlayMessage, toActionResult } from './response';

function result(document: object) {
  return toActionResult(ActionResponse.read(document));
}

test('an empty response is a failure and asks for nothing', () => {
  // Without a `responseCode`, the schema reads -1, which is outside 200 to 299 and isn't 404, so
  // the outcome is "refused".
  expect(result({})).toEqual(failedResult);
  expect(result({ responseCode: 204 })).toEqual(emptyResult);
});

test.each([
  [{ action: { reload: true } }, { reload: true, closeModal: false }],
  [{ action: { closeModal: true } }, { reload: false, closeModal: true }],
  [{ action: { themeType: 'a', themeName: 'b' } }, { themeName: 'a' }],
  [{ action: { themeType: null, themeName: 7 } }, { themeName: '7' }],
  [{ action: {} }, { themeName: undefined }],
  [{ render: [{ type: 'a' }, { type: 'b' }] }, { render: { type: 'a' } }],
  [{ render: [] }, { render: undefined }],
  [
    {
      action: {
        partialUpdates: [
          { nodeId: 'a', widget: {} },
          { nodeId: 'a', targetNodeId: 'b', widget: {} },
        ],
      },
    },
    { partialUpdates: [{ targetNodeId: 'a' }, { targetNodeId: 'b' }] },
  ],
  [
    { action: { pollings: [{ action: '/a' }] } },
    { pollings: [{ type: '', parameters: {}, timeInMilliseconds: 1000 }] },
  ],
])('%j', (document, expected) => {
  // Only the listed fields are compared. In the theme rows, `themeType` wins over `themeName`, a
  // null falls through to the other name, and the number 7 becomes the text '7'.
  expect(result(document)).toMatchObject(expected);
});

test('a response can be stored and read again', () => {
  const document = {
    action: { themeType: 'dark', reactions: [{ targetId: 'a', path: 'b', expression: { operation: 'Set' } }] },
    lifeTime: 60,
  };
  const response = ActionResponse.read(document);
  expect(ActionResponse.read(JSON.parse(JSON.stringify(ActionResponse.write(response))))).toEqual(response);
  expect(response.action?.reactions[0]?.expression.operation).toBe('invalid');
  // An explicit 0 is kept instead of the default 4, and the unset `waitForSeconds` is written as
  // null because of `writeNull`.
  expect(OverlayMessage.write(OverlayMessage.read({ maxLines: 0 }))).toMatchObject({
    maxLines: 0,
    waitForSeconds: null,
  });
});

test('the error for a value of the wrong type names its path', () => {
  const read = () => ActionResponse.read({ action: { onPageClosed: [{ parameters: { id: {} } }] } });
  expect(read).toThrow(expect.objectContaining({ path: 'action.onPageClosed.0.parameters.id' }));
});
