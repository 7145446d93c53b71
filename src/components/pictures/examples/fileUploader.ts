import { type Examples, node, open } from '../../../../sample-backend/nodes';

export const about = 'A place for a file that the shopper sends.';

const photo = {
  boxText: 'Show us what arrived',
  buttonText: 'Choose a photo',
  onBrowsePressed: open('action:choose_file'),
};

export const examples: Examples = {
  'A photo': node('fileUploader', photo),
  'A document': node('fileUploader', { boxText: 'Your invoice', buttonText: 'Choose a file', variant: 'document' }),
  'Any file': node('fileUploader', { boxText: 'Anything else', buttonText: 'Choose a file', variant: 'file' }),
  'It could not be sent': node('fileUploader', {
    ...photo,
    hasError: true,
    errorText: 'The photo is larger than 10 MB.',
    errorButtonText: 'Try again',
    errorButtonFunction: open('action:choose_file'),
  }),
};
