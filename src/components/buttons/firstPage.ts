/*
 * Maps node type names to button components; `linkButton` and `textLink` share one component, so
 * both names behave alike.
 */
import { button } from './Button';
import { flatButton } from './flatButton';
import { iconButton } from './IconButton';
import { outlineButton } from './outlineButton';
import { textButton } from './textButton';
import { textLink } from './textLink';

export const components = {
  textLink,
  linkButton: textLink,
  iconButton,
  button,
  flatButton,
  outlineButton,
  textButton,
};
