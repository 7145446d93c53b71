import { undrawn } from '../../engine/nodes/component';
import { older } from '../older';
import { fileUploader } from './FileUploader';
import {
  AvatarDefinition,
  AvatarLegacyProperties,
  BarcodeDefinition,
  BarcodeLegacyProperties,
  QrCodeDefinition,
  VideoPlayerDefinition,
} from './laterDefinitions';

const avatar = undrawn(AvatarDefinition, {
  older: {
    record: AvatarLegacyProperties,
    rules: {
      image: { from: 'backgroundImage', wins: true },
      'styleOverrides.backgroundColor': { from: 'backgroundColor', as: older.color },
    },
  },
});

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
