import type { ReactNode, Ref } from 'react';
import type { scrollPhysics } from '../../design/enumerations';
import type { Self } from '../../engine/nodes/component';
import { ariaRoleIfLabeled } from '../ariaRole';
import layout from '../layout/layout.module.css';
import { HeightLimit } from '../text/heightLimit';
import css from './Scroller.module.css';

interface ScrollSettings {
  readonly physics?: (typeof scrollPhysics.names)[number] | undefined;
  /** Shows a bar that fingers can drag. */
  readonly barred?: boolean | undefined;
}

interface ScrollerProps extends ScrollSettings {
  readonly self: Self;
  /** The name of the part that scrolls. */
  readonly part: string;
  /** No higher than what is in it, whatever height its place has to give. */
  readonly shrink?: boolean | undefined;
  readonly label?: string | undefined;
  /** The look of the part that scrolls, and of its place. */
  readonly className?: string | undefined;
  readonly placeClass?: string | undefined;
  readonly contentRef?: Ref<HTMLDivElement> | undefined;
  readonly children: ReactNode;
}

/** A list, grid or the like: what may scroll up and down in a page. */
export function Scroller(props: ScrollerProps): ReactNode {
  const { self, part, shrink, label, className = '', placeClass = '', contentRef, children } = props;
  return (
    <div
      {...self.root}
      {...ariaRoleIfLabeled(label)}
      className={`${css.place} ${layout.wide} ${shrink ? '' : layout.tall} ${placeClass}`}
    >
      <div
        ref={contentRef}
        className={`${css.scroller} ${scrollSettingsClass(props)} ${className}`}
        data-testid={self.partName(part)}
      >
        <HeightLimit value="none">{children}</HeightLimit>
      </div>
    </div>
  );
}

export function scrollSettingsClass({ physics, barred }: ScrollSettings): string {
  return `${css[physics ?? ''] ?? ''} ${barred ? css.barred : ''}`;
}
