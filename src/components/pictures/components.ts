import { undrawn } from '../../engine/nodes/component';
import { older } from '../older';
import { brand } from './brand';
import {
  AvatarDefinition,
  AvatarLegacyProperties,
  BarcodeDefinition,
  BarcodeLegacyProperties,
  FileUploaderDefinition,
  QrCodeDefinition,
  VideoPlayerDefinition,
} from './definitions';
import { icon } from './Icon';
import { image, imageAnimation } from './image';

const avatar = undrawn(AvatarDefinition, {
  older: {
    record: AvatarLegacyProperties,
    rules: {
      image: { from: 'backgroundImage', wins: true },
      'styleOverrides.backgroundColor': { from: 'backgroundColor', as: older.color },
    },
  },
});

export const picturesComponents = {
  qrCode: undrawn(QrCodeDefinition),
  avatar,
  circleAvatar: avatar,
  brand,
  fileUploader: undrawn(FileUploaderDefinition),
  icon,
  iconWidget: icon,
  image,
  imageView: image,
  imageAnimation,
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
