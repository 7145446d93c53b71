import { type ActionExamples, column, type PageDocument } from './nodes';
import { topBar } from './parts';
import type { ShopRequest, ShopResponse } from './shopRequest';

const files = import.meta.glob<ActionExamples>('../src/services/appActions/examples/*.ts', {
  import: 'examples',
  eager: true,
});

/**
 * GET /api/shop/example: a page with one example of an action. The manual shows the page in a frame, because actions
 * only work in the app itself.
 */
export function actionExamplePage({ fields: { of: name = '', caption = '' } }: ShopRequest): PageDocument | undefined {
  const example = Object.values(files).find((examples) => Object.hasOwn(examples, name))?.[name]?.[caption];
  if (!example) return undefined;
  if ('body' in example) return example;
  return { type: 'page', appBar: topBar(caption, []), body: [column([example].flat(), { padding: 'qx-space-4' })] };
}

/** GET and POST /api/example: shows a message with the fields that the backend has received. */
export function echoFields({ fields }: ShopRequest): ShopResponse {
  const received = Object.entries(fields).map(([name, value]) => `${name}: ${value}`);
  return { action: { message: `The backend has got: ${received.join(', ') || 'nothing'}.` } };
}
