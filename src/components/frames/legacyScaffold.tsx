import { floatingActionButtonLocation } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { Drawer } from '../../engine/pages/Drawer';
import { record } from '../../records/record';
import safe from '../layout/safeArea.module.css';
import { Refreshable } from '../scrolling/refreshIndicator';
import { FrameInPage, MeasuredBody } from './scaffold';

const LegacyScaffoldDefinition = record('LegacyScaffoldDefinition', {
  ...header,
  /**
   * The action that runs when the height of the body changes. The height in pixels is available as
   * "[var:system:inputResult]".
   */
  bodySizeCallback: action(),
  /** The action that runs when the body is pulled down. */
  onRefresh: action(),
  /** The bar at the top. */
  appBar: bound.node(),
  /** A menu that slides in from the start side: the left, or the right in languages such as Arabic. */
  drawer: bound.node(),
  /** The bar at the bottom. */
  bottomNavigationBar: bound.node(),
  /** A menu that slides in from the side opposite to the `drawer`. */
  endDrawer: bound.node(),
  /** A button that floats above the body. */
  floatingActionButton: bound.node(),
  /** The content of the page, between the top bar and the bottom bar. */
  body: bound.node(),
  backgroundColor: bound.oneOf(color)('qx-color-neutral-10'),
  /** The background colour of the spinner that appears when the body is pulled down. */
  refreshIndicatorBackground: bound.oneOf(color)('qx-color-neutral-10'),
  /** The position of the floating button. Default: "endFloat". */
  floatingActionButtonLocation: bound.oneOf(floatingActionButtonLocation)(),
  /** If true, shoppers can pull the body down to run `onRefresh`. Has no effect without an `appBar`. */
  pullToRefresh: bound.boolean(false),
  /** Keeps the body below the status bar of the phone. */
  safeTop: bound.boolean(true),
  /** If false, the keyboard covers the lower part of the body instead of making it smaller. */
  resizeToAvoidBottomInset: bound.boolean(true),
  /** Keeps the body above the phone's own controls at the bottom. */
  safeBottom: bound.boolean(false),
  /**
   * The height of the body in pixels, if the backend knows it. `bodySizeCallback` then only runs if the actual height
   * is different.
   */
  bodySize: bound.real(),
});

export const legacyScaffold = component(
  LegacyScaffoldDefinition,
  ({ appBar, body, bottomNavigationBar, floatingActionButton, drawer, endDrawer, ...frame }, self) => {
    const content = body && <NodeView node={body} />;
    const canPullToRefresh = frame.pullToRefresh && appBar;
    return (
      <FrameInPage
        self={self}
        appBar={appBar && <NodeView node={appBar} />}
        drawer={drawer}
        bottomBar={bottomNavigationBar && <NodeView node={bottomNavigationBar} />}
        floatingButton={floatingActionButton && <NodeView node={floatingActionButton} />}
        floatingButtonLocation={frame.floatingActionButtonLocation}
        background={frame.backgroundColor}
        resizeToAvoidBottomInset={frame.resizeToAvoidBottomInset}
      >
        <MeasuredBody
          className={`${safe.left} ${safe.right} ${frame.safeTop ? safe.top : ''} ${frame.safeBottom ? safe.bottom : ''}`}
          heightInDocument={frame.bodySize}
          onHeight={body && ((height) => frame.bodySizeCallback?.({}, height))}
        >
          {canPullToRefresh ? (
            <Refreshable onRefresh={frame.onRefresh} background={frame.refreshIndicatorBackground}>
              {content}
            </Refreshable>
          ) : (
            content
          )}
        </MeasuredBody>
        {endDrawer && <Drawer node={endDrawer} side="end" />}
      </FrameInPage>
    );
  },
);
