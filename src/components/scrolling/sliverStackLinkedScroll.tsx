import { cssClass } from '../../design/cssClass';
import { alignmentDirectional } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { observeSize } from '../../platform/observeSize';
import { boolean, real, required } from '../../records/codecs';
import { record } from '../../records/record';
import { stackAlignments } from '../layout/stack';
import { useNodesInContext } from '../useNodesInContext';
import { Scroller } from './Scroller';
import css from './sliverStackLinkedScroll.module.css';

const SliverStackLinkedScrollDefinition = record('SliverStackLinkedScrollDefinition', {
  ...header,
  /**
   * The layers, from back to front. Each layer is a node with the parameters `children`, `paddingTop`, `paddingBottom`,
   * `paddingLeft` and `paddingRight` (in pixels), and `shrinkWrap`. If `shrinkWrap` is true, the layer stays in place
   * while the other layers scroll.
   */
  children: required(bound.nodes()),
  /** How layers that are shorter than the tallest one are aligned. */
  alignment: bound.oneOf(alignmentDirectional)('topStart'),
});

const SliverStackLinkedScrollSection = record('SliverStackLinkedScrollSection', {
  ...header,
  children: required(bound.nodes()),
  shrinkWrap: boolean(false),
  paddingTop: real(0),
  paddingBottom: real(0),
  paddingRight: real(0),
  paddingLeft: real(0),
});

/** Layers on top of each other that scroll together, because they are all in the same scrolling element. */
export const sliverStackLinkedScroll = component(
  SliverStackLinkedScrollDefinition,
  ({ children, alignment }, self) => {
    const [vertical] = stackAlignments[alignment];
    return (
      <Scroller
        self={self}
        part="linked_scroll"
        className={`${css.layers} ${vertical === 'center' ? css.middle : ''} ${cssClass({ alignItems: vertical })}`}
      >
        <NodeList nodes={useNodesInContext(children, self)} as={layer} />
      </Scroller>
    );
  },
  { padding: 'no' },
);

const layer = component(
  SliverStackLinkedScrollSection,
  ({ children, shrinkWrap, paddingTop, paddingRight, paddingBottom, paddingLeft }, self) => (
    <div
      {...self.root}
      ref={shrinkWrap ? observeFreeHeight : undefined}
      className={`${css.layer} ${shrinkWrap ? css.still : ''} ${cssClass({ paddingTop, paddingRight, paddingBottom, paddingLeft })}`}
    >
      <NodeList nodes={children} />
    </div>
  ),
  { padding: 'no' },
);

/**
 * Sets `--rest` to the height that the layer leaves free in the visible part of its container. The style sheet uses
 * `--rest` to keep the layer in the middle of the screen.
 */
function observeFreeHeight(layer: HTMLElement | null): (() => void) | undefined {
  const container = layer?.parentElement;
  if (!container) return undefined;
  return observeSize([layer, container], () => {
    layer.style.setProperty('--rest', `(min(100%, ${container.clientHeight}px) - ${layer.offsetHeight}px)`);
  });
}
