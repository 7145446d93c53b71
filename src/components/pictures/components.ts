import { undrawn } from '../../engine/nodes/component';
import { older } from '../older';
import { avatar } from './avatar';
import { fileUploader } from './FileUploader';
import {
  BarcodeDefinition,
  BarcodeLegacyProperties,
  QrCodeDefinition,
  VideoPlayerDefinition,
} from './laterDefinitions';

export const components = {
  qrCode: undrawn(QrCodeDefinition),
  avatar,
  circleAvatar: avatar,
  fileUploader,
  barcode: undrawn(BarcodeDefinition, {
    older: {
      record: BarcodeLegacyProperties,
      rules: {
        color: { from: 'color', as: older.color },
        backgroundColor: { from: 'backgroundColor', as: older.color },
      },
    },
  }),
  videoPlayer: undrawn(VideoPlayerDefinition),
};
