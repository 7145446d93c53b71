import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { floatingActionButtonLocation } from '../../design/enumerations';
import { type ColorToken, color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, type NodeDefinition, node } from '../../engine/nodes/node';
import { isTextFieldFocused } from '../../engine/overlays/focus';
import { Drawer } from '../../engine/pages/Drawer';
import { PageFrame, type PageFrameProps } from '../../engine/pages/PageFrame';
import { runAsAutomaticAction } from '../../engine/state/causeChain';
import { observeSize } from '../../platform/observeSize';
import { isMap, real, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import css from './scaffold.module.css';

const ScaffoldDefinition = record('ScaffoldDefinition', {
  ...header,
  /** The content. */
  body: requiredOrNull(bound.node()),
  /** The bar at the bottom. */
  bottomNavigationBar: bound.node(),
  /** A button that floats above the body. */
  floatingActionButton: bound.node(),
  /** The position of the floating button. Default: "endFloat". */
  floatingActionButtonLocation: bound.oneOf(floatingActionButtonLocation)(),
  /** A menu that slides in from the side. */
  drawer: bound.node(),
  /** If false, the keyboard covers the lower part of the body instead of making it smaller. */
  resizeToAvoidBottomInset: bound.boolean(true),
  backgroundColor: bound.oneOf(color)('qx-color-neutral-10'),
  /** Extends the body behind the bottom bar, which can then be transparent. */
  extendBody: bound.boolean(false),
  /** The action that runs when the menu opens or closes. The backend receives `isOpened`: "true" or "false". */
  onDrawerChanged: action(),
});

/** A component with its own bars and drawers, like the frame of a page. */
export const scaffold = component(
  ScaffoldDefinition,
  ({ body, bottomNavigationBar, floatingActionButton, drawer, onDrawerChanged, extendBody, ...frame }, self) => {
    const endDrawer = useEndDrawer(self);
    return (
      <FrameInPage
        self={self}
        bottomBar={bottomNavigationBar && <NodeView node={bottomNavigationBar} />}
        drawer={drawer}
        onDrawerChange={(isOpen) => onDrawerChanged?.({ isOpened: String(isOpen) }, String(isOpen))}
        floatingButton={floatingActionButton && <NodeView node={floatingActionButton} />}
        floatingButtonLocation={frame.floatingActionButtonLocation}
        background={frame.backgroundColor}
        resizeToAvoidBottomInset={frame.resizeToAvoidBottomInset}
      >
        {extendBody && <div ref={observeBottomBarHeight} className={css.freeSpace} />}
        <div className={`${css.body} ${extendBody ? css.extended : ''}`}>
          <NodeView node={body} />
        </div>
        {endDrawer && <Drawer node={endDrawer} side="end" />}
      </FrameInPage>
    );
  },
  { padding: 'no' },
);

/**
 * Returns the second drawer, which slides in from the end side of the page. The drawer is read only once from the entry
 * `endDrawer` of the page's state, so later changes of the state have no effect.
 */
function useEndDrawer({ context }: Self): NodeDefinition | undefined {
  const { states } = useNodeScope();
  const [drawer] = useState(() => context && states.findOrCreateDeclaredState(context.id)?.get('endDrawer'));
  return isMap(drawer) ? node.read(drawer) : undefined;
}

/**
 * Stores the height of the bottom bar in the CSS variable `--behind`. The body extends behind the bar, so lists need
 * this space at their end.
 */
function observeBottomBarHeight(freeSpace: HTMLElement | null): (() => void) | undefined {
  const frame = freeSpace?.parentElement;
  if (!frame) return undefined;
  return observeSize([freeSpace], () =>
    frame.style.setProperty('--behind', `${frame.clientHeight - freeSpace.offsetHeight}px`),
  );
}

interface FrameInPageProps extends PageFrameProps {
  readonly self: Self;
  readonly background: ColorToken;
  /** Whether the keyboard makes the page smaller instead of covering it. */
  readonly resizeToAvoidBottomInset: boolean;
}

/** Draws a page frame inside another page. The frame fills the height between the bars of the outer page. */
export function FrameInPage({ self, resizeToAvoidBottomInset, ...frame }: FrameInPageProps): ReactNode {
  return (
    <div
      {...self.root}
      className={`${css.frame} ${cssClass({ '--status-bar': frame.background })}`}
      data-status-bar
      data-keyboard={resizeToAvoidBottomInset ? undefined : 'above'}
    >
      <PageFrame {...frame} testId={self.partName('scaffold')} />
    </div>
  );
}

interface BodyProps {
  readonly className: string;
  /**
   * The height that the document sets for the body. `onHeight` isn't called for this height, because the backend
   * already knows it.
   */
  readonly heightInDocument: number | undefined;
  readonly onHeight: ((height: string) => void) | undefined;
  readonly children: ReactNode;
}

/**
 * The body of a page. `onHeight` is called when the height of the body changes. It gets the height in pixels as a text,
 * such as "640.0".
 */
export function MeasuredBody({ className, heightInDocument, onHeight, children }: BodyProps): ReactNode {
  const body = useRef<HTMLDivElement>(null);
  const lastHeight = useRef<number>(undefined);
  const handleResize = useEffectEvent((height: number) => {
    // While a text field has the focus, the height changes only when the on-screen keyboard opens or closes. Ignore
    // these changes.
    if (isTextFieldFocused()) return;
    const hasOnlyWidthChanged = height === lastHeight.current;
    if (hasOnlyWidthChanged) return;
    lastHeight.current = height;
    // The backend already knows the height that it has set in the document.
    if (height !== heightInDocument) onHeight?.(real.format(height));
  });
  useEffect(() => {
    if (!body.current) return undefined;
    return observeSize(
      [body.current],
      ([entry]) => entry && runAsAutomaticAction(() => handleResize(entry.contentRect.height)),
    );
  }, []);
  return (
    <div ref={body} className={`${css.body} ${className}`}>
      {children}
    </div>
  );
}
