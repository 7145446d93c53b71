import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { NodeList } from '../../engine/nodes/NodeView';
import { corners } from '../layout/stack';
import { SliverStackLinkedScrollDefinition, SliverStackLinkedScrollSection } from './definitions';
import css from './sliverStackLinkedScroll.module.css';
import { Scroller } from './Scroller';

/** Layers on top of one another that scroll together: all stand in one box, and that scrolls. */
export const sliverStackLinkedScroll = component(
  SliverStackLinkedScrollDefinition,
  ({ children, alignment }, self) => (
    <Scroller
      self={self}
      part="linked_scroll"
      className={`${css.layers} ${look({ alignItems: corners[alignment][0] })}`}
    >
      <NodeList nodes={children} as={layer} />
    </Scroller>
  ),
  { padding: 'no' },
);

const layer = component(
  SliverStackLinkedScrollSection,
  ({ children, shrinkWrap, paddingTop, paddingRight, paddingBottom, paddingLeft }, self) => (
    <div
      {...self.root}
      className={`${css.layer} ${shrinkWrap ? css.still : ''} ${look({ paddingTop, paddingRight, paddingBottom, paddingLeft })}`}
    >
      <NodeList nodes={children} />
    </div>
  ),
  { padding: 'no' },
);
