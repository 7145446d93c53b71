import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { cssClass } from '../../design/cssClass';
import css from './CollapsingHeader.module.css';
import { controlCollapsingHeader } from './controlCollapsingHeader';

interface CollapsingHeaderProps {
  /** Its height while the page is at its top, and the least. Both without the phone's status bar. */
  readonly expandedHeight: number;
  readonly collapsedHeight: number;
  /** It stays at the top of what scrolls. */
  readonly pinned: boolean;
  /** It comes back as soon as the shopper scrolls up, wherever that is; with "snap" it never stays halfway. */
  readonly floating: boolean;
  readonly snap: boolean;
  /** It grows when the page is pulled down. */
  readonly stretch: boolean;
  /** Lies behind it and goes as it collapses. */
  readonly space?: ReactNode;
  readonly bottom?: ReactNode;
  readonly className: string;
  readonly testId: string | undefined;
  /** What stays to the last. */
  readonly children: ReactNode;
}

/**
 * The head of a page that gets lower as the page scrolls. It sticks to the page's edge by all but its lowest part, so the
 * browser itself lets it follow the finger.
 */
export function CollapsingHeader(props: CollapsingHeaderProps): ReactNode {
  const { pinned, floating, snap, space, bottom } = props;
  const around = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (around.current) return controlCollapsingHeader(around.current, { pinned, floating, snap });
  }, [pinned, floating, snap]);
  const heights = cssClass({ '--tall': props.expandedHeight, '--low': props.collapsedHeight });
  const stickiness = `${pinned ? css.pinned : ''} ${floating ? css.floating : ''}`;
  return (
    <div ref={around} className={`${css.around} ${heights}`} data-stretch={props.stretch || undefined}>
      {floating && <div className={css.place} />}
      {space && <div className={css.way} />}
      <header className={`${css.head} ${stickiness} ${props.className}`} data-testid={props.testId} data-status-bar>
        {space && <div className={css.space}>{space}</div>}
        <div className={css.bar}>{props.children}</div>
        {bottom && <div className={css.bottom}>{bottom}</div>}
      </header>
    </div>
  );
}
