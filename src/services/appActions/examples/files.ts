import { type ActionExamples, press } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:get_image': { 'Tries the camera': press('Try my camera', 'action:get_image', { source: 'camera' }) },
  'action:get_video': {
    'Of at most ten seconds': press('Choose a film', 'action:get_video', { source: 'gallery', maxDuration: '10' }),
  },
  'action:get_image_and_upload': {
    'A photo of an order': press('Send a photo', 'action:get_image_and_upload', {
      source: 'gallery',
      uploadUrl: '/api/example',
      maxWidth: '1600',
      maxHeight: '1600',
      order: '4711',
    }),
  },
  'action:download_file': {
    'A picture': press('Save the picture', 'action:download_file', {
      downloadUrl: '/api/pictures/beer.svg',
      fileName: 'beer.svg',
      open: 'true',
      errorMessage: 'The picture could not be loaded.',
    }),
    'One that is not there': press('Download the invoice', 'action:download_file', {
      downloadUrl: '/api/invoice?number=0',
      fileName: 'invoice-0.pdf',
      errorMessage: 'The invoice could not be loaded.',
      callActionLabel: 'Call us',
      callActionPhone: '555 0100',
    }),
  },
};
