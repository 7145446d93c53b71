import { type ReactNode, use, useMemo, useRef } from 'react';
import { cssClass } from '../../design/cssClass';
import type { floatingActionButtonLocation } from '../../design/enumerations';
import type { ColorToken } from '../../design/tokens';
import { observeSize } from '../../platform/observeSize';
import type { NodeDefinition } from '../nodes/node';
import { Drawer, getDrawerLabel } from './Drawer';
import { MenuContext } from './menu';
import css from './PageFrame.module.css';

export interface PageFrameProps {
  readonly appBar?: ReactNode;
  readonly bottomBar?: ReactNode;
  readonly floatingButton?: ReactNode;
  readonly floatingButtonLocation?: (typeof floatingActionButtonLocation.names)[number] | undefined;
  /** The name of a design token, or a CSS colour. */
  readonly background: string;
  /** The colour below the bottom bar, where the phone draws its navigation buttons. Default: `background`. */
  readonly bottomColor?: ColorToken | undefined;
  readonly drawer?: NodeDefinition | undefined;
  readonly onDrawerChange?: ((isOpen: boolean) => void) | undefined;
  readonly testId?: string | undefined;
  /** The body. It fills the space between the bars. */
  readonly children: ReactNode;
}

/**
 * The frame of a page: bars at the top and bottom that don't scroll, the body between them, a floating button, and a
 * menu at the side.
 */
export function PageFrame({
  appBar,
  bottomBar,
  floatingButton,
  floatingButtonLocation = 'endFloat',
  background,
  bottomColor,
  drawer,
  onDrawerChange,
  testId,
  children,
}: PageFrameProps): ReactNode {
  const floating = floatingButton && <Floating location={floatingButtonLocation}>{floatingButton}</Floating>;
  const isFloatingAtTop = floatingButtonLocation.endsWith('Top');
  const { opener, menu } = useMenu(drawer);
  return (
    <MenuContext value={menu}>
      <div className={`${css.frame} ${cssClass({ background })}`} data-testid={testId}>
        {appBar && <Bar className={css.top}>{appBar}</Bar>}
        {isFloatingAtTop && floating}
        {children}
        {!isFloatingAtTop && floating}
        {bottomBar && <Bar className={getBottomBarClass(bottomColor)}>{bottomBar}</Bar>}
        {drawer && <Drawer node={drawer} opener={opener} onChange={onDrawerChange} />}
      </div>
    </MenuContext>
  );
}

function getBottomBarClass(color: ColorToken | undefined): string | undefined {
  return color ? `${css.bottom} ${css.colored} ${cssClass({ background: color })}` : css.bottom;
}

function Bar({ className, children }: { className: string | undefined; children: ReactNode }): ReactNode {
  return (
    <div ref={makeScrollableIfTall} className={className}>
      {children}
    </div>
  );
}

/**
 * Makes a bar scroll if it takes up more than 40% of the page, so that the body keeps some space. Smaller bars don't
 * scroll, because a scroll container cuts off the bar's shadow.
 */
function makeScrollableIfTall(bar: HTMLElement | null): (() => void) | undefined {
  if (!bar) return undefined;
  const update = () => {
    const pageHeight = bar.parentElement?.clientHeight ?? 0;
    bar.toggleAttribute('data-tall', bar.scrollHeight > 0.4 * pageHeight);
  };
  // Changing the size within the observer's callback would trigger the observer again, which browsers report as an
  // error.
  return observeSize([bar], () => requestAnimationFrame(update));
}

/**
 * Returns the menu of this frame, or of the surrounding frame if this one has none. Also returns `opener`, a ref to
 * attach to the button that opens the menu.
 */
function useMenu(drawer: NodeDefinition | undefined) {
  const outerMenu = use(MenuContext);
  const opener = useRef<HTMLButtonElement>(null);
  const ownMenu = useMemo(
    () => drawer && { label: getDrawerLabel(drawer), open: () => opener.current?.click() },
    [drawer],
  );
  return { opener, menu: ownMenu ?? outerMenu };
}

/** `location` is a name such as "miniEndDocked": an optional size, the side, and the position. */
function Floating({ location, children }: { location: string; children: ReactNode }): ReactNode {
  const [, mini, side, place] = /^(mini)?(start|center|end)(.*)$/i.exec(location) ?? [];
  return (
    <div className={css.floating} data-mini={mini} data-side={side?.toLowerCase()} data-place={place}>
      <div className={css.button}>{children}</div>
    </div>
  );
}
