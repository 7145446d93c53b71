import { collapseMode } from '../../design/enumerations';
import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { listOf, text } from '../../records/kinds';
import { record } from '../../records/record';
import css from './flexibleSpaceBar.module.css';

const FlexibleSpaceBarDefinition = record('FlexibleSpaceBarDefinition', {
  ...header,
  centerTitle: bound.truth(),
  /** It ends in the bar, on top of the bar's own title and logo: leave the one empty, and hide the other. */
  title: bound.node(),
  background: bound.node(),
  /** Whether the picture goes with the page, more slowly, or stays. */
  collapseMode: bound.oneOf(collapseMode)('parallax'),
  /** What happens when the page is pulled down: "zoomBackground", "blurBackground", "fadeTitle". */
  stretchModes: listOf(text)(['zoomBackground']),
  expandedTitleScale: bound.real(1.5),
});

/** A picture and a title behind a top bar: the picture goes as the bar collapses, and the title gets smaller. */
export const flexibleSpaceBar = component(
  FlexibleSpaceBarDefinition,
  ({ title, centerTitle, background, collapseMode, stretchModes, expandedTitleScale }, self) => {
    const blurs = stretchModes.includes('blurBackground');
    const fades = stretchModes.includes('fadeTitle');
    return (
      <div {...self.root} className={css.bar}>
        {background && (
          <div className={`${css.background} ${css[collapseMode]} ${blurs ? css.blurring : ''}`}>
            <NodeView node={background} />
          </div>
        )}
        {title && (
          <div
            className={`${css.title} ${centerTitle ? css.centered : ''} ${fades ? css.fading : ''} ${look({ '--scale': String(expandedTitleScale) })}`}
          >
            <NodeView node={title} />
          </div>
        )}
      </div>
    );
  },
);
