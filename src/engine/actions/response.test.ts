import { expect, test } from 'vitest';
import { ActionResponse, emptyResult, failedResult, OverlayMessage, toActionResult } from './response';

function result(document: object) {
  return toActionResult(ActionResponse.read(document));
}

test('an empty answer asks for nothing and has failed', () => {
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
  expect(result(document)).toMatchObject(expected);
});

test('an answer can be stored and read again', () => {
  const document = {
    action: { themeType: 'dark', reactions: [{ targetId: 'a', path: 'b', expression: { operation: 'Set' } }] },
    lifeTime: 60,
  };
  const answer = ActionResponse.read(document);
  expect(ActionResponse.read(JSON.parse(JSON.stringify(ActionResponse.write(answer))))).toEqual(answer);
  expect(answer.action?.reactions[0]?.expression.operation).toBe('invalid');
  expect(OverlayMessage.write(OverlayMessage.read({ maxLines: 0 }))).toMatchObject({
    maxLines: 0,
    waitForSeconds: null,
  });
});

test('an answer with a part of the wrong kind names the place', () => {
  const read = () => ActionResponse.read({ action: { onPageClosed: [{ parameters: { id: {} } }] } });
  expect(read).toThrow(expect.objectContaining({ path: 'action.onPageClosed.0.parameters.id' }));
});
