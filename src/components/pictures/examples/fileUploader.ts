/*
 * Supplies sample upload boxes that share one upload action and one set of photo texts.
 */
import { type Examples, node, openPageAction } from '../../../../sample-backend/nodes';

export const about = 'A box with a button for choosing a file. The action of the button uploads it.';

/**
 * Used for both the normal button and the button in the error message, so that trying again runs
 * the same action.
 */
const upload = {
  type: 'get',
  url: 'action:get_image_and_upload',
  parameters: { source: 'gallery', uploadUrl: '/api/photos' },
};

/**
 * Spread into the error sample too, so that it differs from the plain photo sample only by its
 * error properties.
 */
const photo = {
  boxText: 'Show us what arrived',
  buttonText: 'Choose a photo',
  onBrowsePressed: upload,
};

export const examples: Examples = {
  'A photo': node('fileUploader', photo),
  'A document, uploaded by a page with a "webView"': node('fileUploader', {
    boxText: 'Your prescription',
    buttonText: 'Choose a file',
    variant: 'document',
    onBrowsePressed: openPageAction('/prescription'),
  }),
  'Any file': node('fileUploader', { boxText: 'Anything else', buttonText: 'Choose a file', variant: 'file' }),
  'With an error message': node('fileUploader', {
    ...photo,
    hasError: true,
    errorText: 'The photo is larger than 10 MB.',
    errorButtonText: 'Try again',
    errorButtonFunction: upload,
  }),
};
