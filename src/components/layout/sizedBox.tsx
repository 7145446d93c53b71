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
  /**
   * In pixels. Default: the height of the screen without the top bar. Set it to 0 for a box that only adds horizontal
   * space between the items of a row.
   */
  height: bound.real(),
  /** In pixels. Default: all the available width. */
  width: bound.real(),
  /** If true, the default height is the space between the top bar and the bottom bar of the page. */
  subtractBottomBar: bound.boolean(false),
  child: bound.node(),
});

/**
 * A box of a fixed size. By default, it is as wide as the screen, and as high as the screen without the status bar and
 * the top bar.
 */
export const sizedBox = component(SizedBoxDefinition, ({ width, height, subtractBottomBar, child }, self) => {
  // A scroll view is only as high as the page's body. If it were higher, the page itself would also scroll.
  const fillsBody = subtractBottomBar || child?.type === 'customScrollView';
  const screenHeight = 'calc(100svh - env(safe-area-inset-top) - 56px)';
  const boxHeight = height ?? (fillsBody ? `var(--body-height, ${screenHeight})` : screenHeight);
  const sizeClass = cssClass({
    width: width ?? 'var(--fill-width, 100vw)',
    height: boxHeight,
    '--fill-width': '100vw',
    '--required-width': 'var(--whole)',
    '--fill-height': boxHeight,
  });
  return (
    <div {...self.root} className={`${css.box} ${css.limited} ${width === undefined ? '' : css.sized} ${sizeClass}`}>
      {child && (
        <HeightLimit value="all">
          <NodeView node={child} />
        </HeightLimit>
      )}
    </div>
  );
});
