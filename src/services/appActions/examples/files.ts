/*
 * Provides sample buttons for taking, uploading and downloading files. The upload action doesn't
 * declare `order`, so "4711" is sent as a further field of the form next to the photo. The second
 * download is meant to fail and shows the error message. Its button to call appears only because
 * both a label and a phone number are given.
 */
import { type ActionExamples, actionButton } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:get_image': { 'Tests the camera': actionButton('Try my camera', 'action:get_image', { source: 'camera' }) },
  'action:get_video': {
    'A video of 10 seconds at most': actionButton('Choose a film', 'action:get_video', {
      source: 'gallery',
      maxDuration: '10',
    }),
  },
  'action:get_image_and_upload': {
    'Uploads a photo of an order': actionButton('Send a photo', 'action:get_image_and_upload', {
      source: 'gallery',
      uploadUrl: '/api/example',
      maxWidth: '1600',
      maxHeight: '1600',
      order: '4711',
    }),
  },
  'action:download_file': {
    'Downloads an image': actionButton('Save the picture', 'action:download_file', {
      downloadUrl: '/api/pictures/beer.svg',
      fileName: 'beer.svg',
      open: 'true',
      errorMessage: 'The picture could not be loaded.',
    }),
    "A file that doesn't exist": actionButton('Download the invoice', 'action:download_file', {
      downloadUrl: '/api/invoice?number=0',
      fileName: 'invoice-0.pdf',
      errorMessage: 'The invoice could not be loaded.',
      callActionLabel: 'Call us',
      callActionPhone: '555 0100',
    }),
  },
};
