import { button } from './Button';
import { flatButton } from './flatButton';
import { iconButton } from './IconButton';
import { outlineButton } from './outlineButton';
import { textButton } from './TextButton';
import { textLink } from './TextLink';

export const components = {
  textLink,
  linkButton: textLink,
  iconButton,
  button,
  flatButton,
  outlineButton,
  textButton,
};
