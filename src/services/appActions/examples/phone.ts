/*
 * Provides sample buttons for actions that hand something to the phone or to another app, such as
 * a link, an email, a calendar entry or a request for a permission. Texts that the shopper may see
 * afterwards, for success or for a refusal, travel as parameters of the same action.
 */
import { type ActionExamples, actionButton } from '../../../../sample-backend/nodes';

/**
 * `launch_url` takes web addresses as well as `tel:` links, so one action covers both examples.
 * `share_text` has a single text here, which is why the link to the product is written into it.
 * The delivery lasts from 18:40 to 18:55, and its times carry no offset from UTC, so they don't
 * name a time zone.
 */
export const examples: ActionExamples = {
  'action:launch_url': {
    'Opens a web page': actionButton('Read the terms', 'action:launch_url', { url: 'https://shop.example/terms' }),
    'Calls a phone number': actionButton('Call us', 'action:launch_url', { url: 'tel:5550100' }),
  },
  'action:send_email': {
    'An email with a subject and the beginning of a text': actionButton('Write to us', 'action:send_email', {
      email: 'help@shop.example',
      subject: 'Order 4711',
      body: 'Hello, I would like to ',
    }),
  },
  'action:send_to_clipboard': {
    'Copies a voucher code': actionButton('Copy SUMMER', 'action:send_to_clipboard', { text: 'SUMMER' }),
  },
  'action:share_text': {
    'Shares a product': actionButton('Share', 'action:share_text', {
      text: 'Sparkling water: https://shop.example/product?id=sparkling_water',
    }),
  },
  'action:open_store': {
    'Opens the page of another app': actionButton('Get the courier app', 'action:open_store', {
      androidAppId: 'example.shop.courier',
    }),
  },
  'action:open_store_review': { 'Asks for a review': actionButton('Rate this app', 'action:open_store_review') },
  'action:launch_settings': {
    'Explains what to do instead': actionButton('Open the settings', 'action:launch_settings', {
      openPageFail: '/privacy',
    }),
  },
  'action:add_to_calendar': {
    'Adds a delivery to the calendar': actionButton('Put it into my calendar', 'action:add_to_calendar', {
      title: 'Delivery of order 4711',
      start: '2027-01-04T18:40',
      end: '2027-01-04T18:55',
      location: '12 Harbour Street',
      successMessage: 'It is in your downloads. Open it to put it into your calendar.',
      failMessage: 'Your calendar could not be reached.',
    }),
  },
  'action:request_permission': {
    "Asks for the shopper's location": actionButton('Find me', 'action:request_permission', {
      permissionList: 'location',
      permissionDeniedMessage: 'Then tell us your street, please.',
      permissionDeniedActionLabel: 'Settings',
    }),
  },
};
