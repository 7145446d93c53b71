import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { cssClass } from '../../design/cssClass';
import css from './CollapsingHeader.module.css';
import { controlCollapsingHeader } from './controlCollapsingHeader';

interface CollapsingHeaderProps {
  /** The height in pixels while the page is scrolled to its top. The phone's status bar is not included. */
  readonly expandedHeight: number;
  /** The height in pixels when the header has collapsed. The phone's status bar is not included. */
  readonly collapsedHeight: number;
  /** Whether the header stays visible at the top of the page. */
  readonly pinned: boolean;
  /** Whether the header appears again as soon as the shopper scrolls up, even far down the page. */
  readonly floating: boolean;
  /** Whether a header that appears again always slides in completely, instead of stopping halfway. */
  readonly snap: boolean;
  /**
   * Whether the header grows when the page is pulled down. If so, the header gets the attribute `data-stretch`, by
   * which `createPullToRefresh` finds it.
   */
  readonly stretch: boolean;
  /** Content behind the header, such as an image. It disappears while the header collapses. */
  readonly background?: ReactNode;
  /** Content at the lower edge of the header. It stays visible when the header collapses. */
  readonly bottom?: ReactNode;
  readonly className: string;
  readonly testId: string | undefined;
  /** The part that is still visible when the header has collapsed. */
  readonly children: ReactNode;
}

/**
 * A page header that shrinks while the page scrolls, until only its collapsed height is visible. The browser itself
 * moves the header, so that the header follows the finger without delay. CSS does this with `position: sticky` and a
 * negative `top`.
 */
export function CollapsingHeader(props: CollapsingHeaderProps): ReactNode {
  const { pinned, floating, snap, background, bottom } = props;
  const container = useRef<HTMLDivElement>(null);
  // Does what CSS can't do: measures the content, and brings a `floating` header back when the shopper scrolls up.
  useLayoutEffect(() => {
    if (container.current) return controlCollapsingHeader(container.current, { pinned, floating, snap });
  }, [pinned, floating, snap]);
  const heightsClass = cssClass({ '--tall': props.expandedHeight, '--low': props.collapsedHeight });
  const positionClass = `${pinned ? css.pinned : ''} ${floating ? css.floating : ''}`;
  return (
    <div ref={container} className={`${css.container} ${heightsClass}`} data-stretch={props.stretch || undefined}>
      {/* The space above a floating header. It grows when the header appears again further down the page. */}
      {floating && <div className={css.floatingSpace} />}
      {/* Scrolls with the page, so that its position tells the style sheet how far the header has collapsed. */}
      {background && <div className={css.invisibleCopy} />}
      <header
        className={`${css.header} ${positionClass} ${props.className}`}
        data-testid={props.testId}
        data-status-bar
      >
        {background && <div className={css.background}>{background}</div>}
        <div className={css.bar}>{props.children}</div>
        {bottom && <div className={css.bottom}>{bottom}</div>}
      </header>
    </div>
  );
}
