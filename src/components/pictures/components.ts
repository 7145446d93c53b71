/*
 * Maps node types to components; `circleAvatar` is a second name for `avatar`.
 */
import { avatar } from './avatar';
import { fileUploader } from './fileUploader';

export const components = {
  avatar,
  circleAvatar: avatar,
  fileUploader,
};
