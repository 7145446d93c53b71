/*
 * Maps node type names to picture components; "iconWidget" and "imageView" are aliases that share
 * a component.
 */
import { brand } from './Brand';
import { icon } from './Icon';
import { image } from './image';
import { imageAnimation } from './imageAnimation';

export const components = {
  brand,
  icon,
  iconWidget: icon,
  image,
  imageView: image,
  imageAnimation,
};
