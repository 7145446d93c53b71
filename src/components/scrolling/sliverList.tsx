import { cssClass } from '../../design/cssClass';
import { SliverListStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { boolean, real, required } from '../../records/codecs';
import { record } from '../../records/record';
import scroller from './Scroller.module.css';

const SliverListDefinition = record('SliverListDefinition', {
  ...header,
  children: required(bound.nodes()),
  /** In pixels. */
  topPadding: real(),
  /** In pixels. */
  horizontalPadding: real(),
  /** Adds free space below the list, so that shoppers can reach the last items with their thumb. */
  extendList: boolean(true),
});

/** A list that scrolls together with the other parts of a "customScrollView". */
export const sliverList = component(
  SliverListDefinition,
  ({ children, topPadding, horizontalPadding, extendList }, self) => {
    const style = useStyle(SliverListStyle);
    const padding = cssClass({
      paddingTop: topPadding ?? style.topPadding,
      paddingInline: horizontalPadding ?? style.horizontalPadding,
      paddingBottom: extendList ? '12.5svh' : undefined,
    });
    return (
      <div {...self.root} className={`${scroller.rows} ${padding}`}>
        <NodeList nodes={children} rowsClass={scroller.rows} />
      </div>
    );
  },
  { padding: 'no' },
);
