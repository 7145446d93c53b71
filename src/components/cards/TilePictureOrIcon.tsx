import type { ColorToken } from '../../design/tokens';
import type { Props } from '../../engine/nodes/resolveProperties';
import { Icon, type IconDefinition, iconPropsFromDocument } from '../pictures/Icon';
import { Picture } from '../pictures/Picture';
import css from './TilePictureOrIcon.module.css';

interface TilePictureOrIconProps {
  /** A CSS class that sets the size of the area. Its variable `--padding` sets the space around an icon. */
  readonly className: string;
  readonly path: string | undefined;
  /** The icon to show if there is no picture. */
  readonly icon: Props<typeof IconDefinition> | undefined;
  readonly iconColor: ColorToken | undefined;
  readonly iconTestId: string | undefined;
}

export function TilePictureOrIcon({ className, path, icon, iconColor, iconTestId }: TilePictureOrIconProps) {
  const iconProps = icon && iconPropsFromDocument(icon);
  // Large icons fill the area. Icons without a size in the document are large, too.
  const fillsArea = iconProps?.size === 'large';
  return (
    <div className={`${css.place} ${fillsArea ? css.filled : ''} ${className}`}>
      {path ? (
        <Picture path={path} fill="fitHeight" className={css.picture} />
      ) : (
        iconProps && <Icon {...iconProps} color={iconColor} testId={iconTestId} />
      )}
    </div>
  );
}
