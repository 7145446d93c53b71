import { brand } from './brand';
import { icon } from './Icon';
import { image, imageAnimation } from './image';

export const components = {
  brand,
  icon,
  iconWidget: icon,
  image,
  imageView: image,
  imageAnimation,
};
