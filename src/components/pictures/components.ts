import { undrawn } from '../../engine/nodes/component';
import { avatar } from './avatar';
import { fileUploader } from './FileUploader';
import { VideoPlayerDefinition } from './laterDefinitions';

export const components = {
  avatar,
  circleAvatar: avatar,
  fileUploader,
  videoPlayer: undrawn(VideoPlayerDefinition),
};
