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
  bodySizeCallback: action(),
  onRefresh: action(),
  appBar: bound.node(),
  drawer: bound.node(),
  bottomNavigationBar: bound.node(),
  endDrawer: bound.node(),
  floatingActionButton: bound.node(),
  body: bound.node(),
  backgroundColor: bound.oneOf(color)('qx-color-neutral-10'),
  refreshIndicatorBackground: bound.oneOf(color)('qx-color-neutral-10'),
  floatingActionButtonLocation: bound.oneOf(floatingActionButtonLocation)(),
  pullToRefresh: bound.truth(false),
  safeTop: bound.truth(true),
  resizeToAvoidBottomInset: bound.truth(true),
  safeBottom: bound.truth(false),
  bodySize: bound.real(),
});

export const legacyScaffold = component(
  LegacyScaffoldDefinition,
  ({ appBar, body, bottomNavigationBar, floatingActionButton, drawer, endDrawer, ...frame }, self) => {
    const content = body && <NodeView node={body} />;
    const isPulled = frame.pullToRefresh && appBar;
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
          known={frame.bodySize}
          onHeight={body && ((height) => frame.bodySizeCallback?.({}, height))}
        >
          {isPulled ? (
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
