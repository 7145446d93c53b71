import { avatar } from './avatar';
import { fileUploader } from './FileUploader';

export const components = {
  avatar,
  circleAvatar: avatar,
  fileUploader,
};
