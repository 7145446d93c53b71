/*
 * Builds the parts of the shop that help with an existing order: a list of service rows, a
 * complaint page, and the handlers that store a photo or a text for the complaint. The page and
 * both handlers look the order up again through `findOrder`, which searches only the orders of the
 * requesting owner, and return undefined if there is none. The photo is stored as soon as its
 * request arrives, separately from the text, so `saveComplaint` can accept a complaint without
 * words. The handlers change the open page through ids that have to match those in the page:
 * `photo`, `complaint` and `send-complaint`.
 */
import { arrivalPeriod, hasArrivalPeriodBegun } from './delivery';
import {
  bindToEntry,
  declareState,
  node,
  openPageAction,
  type PageDocument,
  type PageNode,
  postAction,
  replaceSameNode,
  setEntry,
  text,
  verticalSpace,
} from './nodes';
import { findOrder, type Order, storeComplaint } from './orders';
import { bottomBar, buttonPropertiesWithSpinner, linkRow, listCard, stopSpinner, topBar } from './parts';
import type { ShopRequest, ShopResponse } from './shopRequest';

/** A list of services for an order: a calendar event, the invoice, and a form for complaints after the delivery. */
export function orderServices(request: ShopRequest, order: Order): PageNode {
  // The invoice is in both lists. The calendar row gives way to the complaint row once the arrival
  // period has begun.
  return listCard(
    hasArrivalPeriodBegun(order)
      ? [invoiceRow(request, order), complaintRow(order)]
      : [calendarRow(order), invoiceRow(request, order)],
  );
}

function invoiceRow({ baseUrl }: ShopRequest, { number }: Order): PageNode {
  const parameters = {
    downloadUrl: `${baseUrl}/api/invoice?number=${number}`,
    fileName: `invoice-${number}.pdf`,
    open: 'true',
    errorMessage: 'The invoice could not be loaded.',
    callActionLabel: 'Call us',
    callActionPhone: '555 0100',
  };
  return linkRow('Download the invoice', 'download', { type: 'get', url: 'action:download_file', parameters });
}

function complaintRow({ number }: Order): PageNode {
  // `complaintPage` finds its order by a field with this name, `number`.
  return linkRow('Something is broken or missing', 'message_circle', openPageAction(`/help?number=${number}`));
}

function calendarRow(order: Order): PageNode {
  const parameters = {
    title: `Delivery of order ${order.number}`,
    ...arrivalPeriod(order),
    location: order.street,
    successMessage: 'It is in your downloads. Open it to put it into your calendar.',
    failMessage: 'Your calendar could not be reached.',
  };
  return linkRow('Put it into my calendar', 'calendar', { type: 'get', url: 'action:add_to_calendar', parameters });
}

/** The page on which the shopper can complain about an order, with a text or a photo. */
export function complaintPage(request: ShopRequest): PageDocument | undefined {
  const order = findOrder(request);
  if (!order) return undefined;
  const { number } = order;
  return {
    type: 'page',
    appBar: topBar(`Order ${number}`, []),
    body: [
      node('form', {
        crossAxisAlignment: 'stretch',
        mainAxisSize: 'min',
        padding: 'qx-space-4',
        children: [
          text('Tell us what is wrong, and you get your money back or the product with your next order.', {
            lineHeight: 'qx-font-line-height-6',
          }),
          verticalSpace(16),
          complaintField(order),
          verticalSpace(16),
          photoUploader(request, order),
        ],
      }),
    ],
    bottomBar: bottomBar(
      node('button', {
        text: 'Send',
        size: 'large',
        shrinkWrapText: false,
        ...buttonPropertiesWithSpinner(
          'send-complaint',
          postAction(`${request.baseUrl}/api/complaints`, { number: String(number) }),
        ),
      }),
    ),
  };
}

/**
 * The error text is bound to the state entry `fault`, which starts empty. `saveComplaint` fills it
 * when there is nothing to store, and any change of the text empties it again.
 */
function complaintField({ complaint }: Order): PageNode {
  return node(
    'inputTextArea',
    {
      label: 'What is broken or missing?',
      formId: 'complaint',
      initialValue: complaint ?? '',
      maxCharacter: 500,
      allowEmoji: true,
      context: declareState('complaint', { fault: '' }),
      errorText: bindToEntry('fault', ''),
      onChanged: { type: 'internal', reactions: [setEntry('complaint', 'fault', '')] },
    },
    'complaint',
  );
}

/** A button for uploading a photo. It shows the name of a photo that was already sent. */
function photoUploader({ baseUrl }: ShopRequest, { number, photo }: Order): PageNode {
  // `saveComplaintPhoto` needs `number` to find the order. Without it, `findOrder` compares with
  // NaN, which matches no order.
  const upload = {
    source: 'gallery',
    uploadUrl: `${baseUrl}/api/photos`,
    number: String(number),
    maxWidth: '1600',
    maxHeight: '1600',
    skeleton: 'spinner',
  };
  return node('fileUploader', {
    nodeId: 'photo',
    boxText: photo ? `We have your photo: ${photo}` : 'If something is broken, a photo helps',
    buttonText: photo ? 'Choose another photo' : 'Choose a photo',
    onBrowsePressed: { type: 'get', url: 'action:get_image_and_upload', parameters: upload },
  });
}

/** POST /api/photos: stores a photo for a complaint, and shows its name. */
export function saveComplaintPhoto(request: ShopRequest): ShopResponse | undefined {
  const order = findOrder(request);
  const { file: photo } = request.fields;
  if (!order || !photo) return undefined;
  // Only `photo` is passed on, and `json_patch` merges it into the stored document, so a text that
  // was stored earlier remains.
  storeComplaint(order, { photo });
  // `order` was loaded before the photo was stored, so the new name has to be added here for the
  // button to show it.
  return { action: { partialUpdates: [replaceSameNode(photoUploader(request, { ...order, photo }))] } };
}

/**
 * POST /api/complaints: stores a complaint and closes the page. If the complaint has neither a text nor a photo, the
 * page stays open and asks for a text.
 */
export function saveComplaint(request: ShopRequest): ShopResponse | undefined {
  const order = findOrder(request);
  if (!order) return undefined;
  // A missing field falls back to the stored text, but an empty one doesn't: with "cap broken"
  // stored, a field of "  " gives "". If the order has a photo, this empty text then replaces the
  // stored one.
  const complaint = (request.fields.complaint ?? order.complaint ?? '').trim();
  if (!complaint && !order.photo) {
    const fault = setEntry('complaint', 'fault', 'Tell us in a few words.');
    // The page stays open here, so the spinner of the button has to be stopped explicitly, by the
    // id that `complaintPage` gave it.
    return { action: { reactions: [fault, stopSpinner('send-complaint')] } };
  }
  storeComplaint(order, { complaint });
  const message = 'Thank you. We look at it within the hour and call you.';
  return { action: { closePage: true, overlayMessage: { type: 'banner', style: 'success', message } } };
}
