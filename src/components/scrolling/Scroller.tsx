import type { ReactNode, Ref } from 'react';
import type { scrollPhysics } from '../../design/enumerations';
import type { Self } from '../../engine/nodes/component';
import { ariaAttributes } from '../ariaRole';
import layout from '../layout/layout.module.css';
import { HeightLimit } from '../text/heightLimit';
import css from './Scroller.module.css';

interface ScrollSettings {
  readonly physics?: (typeof scrollPhysics.names)[number] | undefined;
  /** Shows a scroll bar that shoppers can drag. */
  readonly hasScrollBar?: boolean | undefined;
}

interface ScrollerProps extends ScrollSettings {
  readonly self: Self;
  /** The last part of the scrolling element's test id, after the key of the component. */
  readonly part: string;
  /** Makes the element only as high as its content, even if more height is available. */
  readonly shrink?: boolean | undefined;
  readonly label?: string | undefined;
  /** The CSS class of the scrolling element. */
  readonly className?: string | undefined;
  /** The CSS class of the element around the scrolling one. */
  readonly outerClassName?: string | undefined;
  readonly contentRef?: Ref<HTMLDivElement> | undefined;
  readonly children: ReactNode;
}

/**
 * A vertically scrolling area, such as a list or a grid. If nothing limits its height, the area is as high as its
 * content and the page scrolls instead.
 */
export function Scroller(props: ScrollerProps): ReactNode {
  const { self, part, shrink, label, className = '', outerClassName = '', contentRef, children } = props;
  return (
    <div
      {...self.root}
      {...ariaAttributes(label)}
      className={`${css.place} ${layout.wide} ${shrink ? '' : layout.tall} ${outerClassName}`}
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

export function scrollSettingsClass({ physics, hasScrollBar }: ScrollSettings): string {
  return `${css[physics ?? ''] ?? ''} ${hasScrollBar ? css.barred : ''}`;
}
