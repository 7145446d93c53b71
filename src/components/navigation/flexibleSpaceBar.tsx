import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import css from './flexibleSpaceBar.module.css';
import { FlexibleSpaceBarDefinition } from './laterDefinitions';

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
