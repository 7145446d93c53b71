import { cssClass } from '../../design/cssClass';
import { collapseMode } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { listOf, text } from '../../records/codecs';
import { record } from '../../records/record';
import css from './flexibleSpaceBar.module.css';

const FlexibleSpaceBarDefinition = record('FlexibleSpaceBarDefinition', {
  ...header,
  /** Centres the title. */
  centerTitle: bound.boolean(),
  /**
   * A large title, which shrinks while the bar collapses. After that, this title covers the bar's own title and logo,
   * so give the bar an empty title and set its `hideLogo` to true.
   */
  title: bound.node(),
  /** A node behind the title, such as an image. */
  background: bound.node(),
  /**
   * How the background moves while the page scrolls: "pin" moves with the page, "parallax" more slowly, and "none" not
   * at all.
   */
  collapseMode: bound.oneOf(collapseMode)('parallax'),
  /** The effects while the page is pulled down: any of "zoomBackground", "blurBackground" and "fadeTitle". */
  stretchModes: listOf(text)(['zoomBackground']),
  /** The size of the title before the bar collapses, as a multiple of its size after collapsing. */
  expandedTitleScale: bound.real(1.5),
});

/**
 * The background and the title of a top bar that collapses. While the bar collapses, the background disappears and the
 * title gets smaller.
 */
export const flexibleSpaceBar = component(
  FlexibleSpaceBarDefinition,
  ({ title, centerTitle, background, collapseMode, stretchModes, expandedTitleScale }, self) => {
    const hasBlur = stretchModes.includes('blurBackground');
    const hasFade = stretchModes.includes('fadeTitle');
    return (
      <div {...self.root} className={css.bar}>
        {background && (
          <div className={`${css.background} ${css[collapseMode]} ${hasBlur ? css.blurring : ''}`}>
            <NodeView node={background} />
          </div>
        )}
        {title && (
          <div
            className={`${css.title} ${centerTitle ? css.centered : ''} ${hasFade ? css.fading : ''} ${cssClass({ '--scale': String(expandedTitleScale) })}`}
          >
            <NodeView node={title} />
          </div>
        )}
      </div>
    );
  },
);
