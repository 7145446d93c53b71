import type { Answer, Call } from './call';
import { arrivalOf, minutesLeft } from './delivery';
import { column, node, note, open, type PageNode, space, text } from './nodes';
import { findOrder, keepPhoto, type Order } from './orders';
import { entry, list, topBar } from './parts';

/** What can still be done with an order: into the calendar, the invoice, and help when something is wrong. */
export function orderServices({ origin }: Call, order: Order): PageNode {
  const { number, street } = order;
  const calendar = {
    title: `Delivery of order ${number}`,
    ...arrivalOf(order),
    location: street,
    successMessage: 'It is in your downloads. Open it to put it into your calendar.',
    failMessage: 'Your calendar could not be reached.',
  };
  const invoice = {
    downloadUrl: `${origin}/api/invoice?number=${number}`,
    fileName: `invoice-${number}.pdf`,
    open: 'true',
    errorMessage: 'The invoice could not be loaded.',
    callActionLabel: 'Call us',
    callActionPhone: '555 0100',
  };
  const toCalendar = { type: 'get', url: 'action:add_to_calendar', parameters: calendar };
  return list([
    ...(minutesLeft(order) > 0 ? [entry('Put it into my calendar', 'calendar', toCalendar)] : []),
    entry('Download the invoice', 'download', { type: 'get', url: 'action:download_file', parameters: invoice }),
    entry('Something is broken or missing', 'camera', open(`/help?number=${number}`)),
  ]);
}

/** The shopper shows what arrived. */
export function helpPage(call: Call) {
  const order = findOrder(call);
  if (!order) return undefined;
  return {
    type: 'page',
    appBar: topBar(`Order ${order.number}`, []),
    body: [
      column(
        [
          text('Show us what is wrong, and you get your money back or the product with your next order.', {
            lineHeight: 'qx-font-line-height-6',
          }),
          space(16),
          complaint(call, order),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
  };
}

/** The photo that the shopper has sent, or the way to send one. */
function complaint({ origin }: Call, { number, photo }: Order): PageNode {
  const upload = {
    source: 'gallery',
    uploadUrl: `${origin}/api/photos`,
    number: String(number),
    maxWidth: '1600',
    maxHeight: '1600',
    skeleton: 'spinner',
  };
  const uploader = node('fileUploader', {
    boxText: photo ? `We have your photo: ${photo}` : 'A photo says more than many words',
    buttonText: photo ? 'Choose another photo' : 'Choose a photo',
    onBrowsePressed: { type: 'get', url: 'action:get_image_and_upload', parameters: upload },
  });
  const promise = [space(8), note('We look at it within the hour and call you.')];
  return column([uploader, ...(photo ? promise : [])], { nodeId: 'complaint' });
}

/** POST /api/photos: a picture of what was wrong with an order. */
export function takePhoto(call: Call): Answer | undefined {
  const order = findOrder(call);
  const { file } = call.fields;
  if (!order || !file) return undefined;
  keepPhoto(order, file);
  const widget = complaint(call, { ...order, photo: file });
  return { action: { partialUpdates: [{ targetNodeId: 'complaint', widget }] } };
}
