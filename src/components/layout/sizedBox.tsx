import { cssClass } from '../../design/cssClass';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { HeightLimit } from '../text/heightLimit';
import css from './layout.module.css';

const SizedBoxDefinition = record('SizedBoxDefinition', {
  ...header,
  /** In pixels. Default: the height of the screen without the top bar. For free space inside a row, set it to 0. */
  height: bound.real(),
  /** In pixels. Default: all the available width. */
  width: bound.real(),
  /** Changes the default height to the space between the bars of the page. */
  subtractBottomBar: bound.boolean(false),
  child: bound.node(),
});

/** What it isn't told comes from the screen: its width, and its height without the status bar and the app bar. */
export const sizedBox = component(SizedBoxDefinition, ({ width, height, subtractBottomBar, child }, self) => {
  // Higher than the page's body, a scroll view would scroll in a page that scrolls, too.
  const fillsBody = subtractBottomBar || child?.type === 'customScrollView';
  const screenHeight = 'calc(100svh - env(safe-area-inset-top) - 56px)';
  const ownHeight = height ?? (fillsBody ? `var(--body-height, ${screenHeight})` : screenHeight);
  const size = cssClass({
    width: width ?? 'var(--fill-width, 100vw)',
    height: ownHeight,
    '--fill-width': '100vw',
    '--held-width': 'var(--whole)',
    '--fill-height': ownHeight,
  });
  return (
    <div {...self.root} className={`${css.box} ${css.limited} ${width === undefined ? '' : css.sized} ${size}`}>
      {child && (
        <HeightLimit value="all">
          <NodeView node={child} />
        </HeightLimit>
      )}
    </div>
  );
});
