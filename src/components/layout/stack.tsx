import { cssClass } from '../../design/cssClass';
import { alignmentDirectional, clip, stackFit, textDirection } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { required } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import layout from './layout.module.css';
import css from './stack.module.css';

const StackDefinition = record('StackDefinition', {
  ...header,
  /**
   * Whether the alignment "start" means left ("ltr") or right ("rtl"). Default: the text direction of the app's
   * language.
   */
  textDirection: bound.oneOf(textDirection)(),
  /**
   * The size of the children. "loose": each child has its own size. "expand": the stack takes all the available space,
   * and each child fills the stack. "passthrough": a child fills the stack in the directions in which the stack has a
   * fixed size.
   */
  fit: bound.oneOf(stackFit)('loose'),
  /** The position of children that are smaller than the stack. */
  alignment: bound.oneOf(alignmentDirectional)('topStart'),
  /** With "none", a child that is too large sticks out. With all other values, the child is cut off. */
  clipBehavior: bound.oneOf(clip)('hardEdge'),
  /**
   * The children, from back to front. The stack is as large as its largest child; "positioned" children don't count.
   */
  children: required(bound.nodes()),
});

/**
 * Draws its children on top of one another. The stack is as large as its largest child. "positioned" children are
 * placed relative to the edges, and don't change the size of the stack.
 */
export const stack = component(StackDefinition, (properties, self) => {
  const { children, fit, clipBehavior } = properties;
  const fillsSpace = fit === 'expand' || children.every(({ type }) => type === 'positioned');
  const classes = [
    layout.stack,
    fillsSpace ? `${layout.wide} ${layout.tall}` : '',
    fitClasses[fit],
    clipBehavior === 'none' ? '' : css.clipped,
    stackAlignmentClass(properties),
  ];
  return (
    <div {...self.root} className={classes.join(' ')}>
      <NodeList nodes={children} />
    </div>
  );
});

const fitClasses = { loose: '', expand: layout.expanding, passthrough: layout.passing };

/** Returns the class that aligns the children within the stack. */
function stackAlignmentClass(properties: Resolved<RecordOf<typeof StackDefinition>>): string {
  const { fit, alignment, textDirection } = properties;
  if (fit === 'expand') return cssClass({ placeItems: 'stretch' });
  const [vertical, horizontal] = stackAlignments[alignment];
  // In CSS, "start" and "end" follow the direction of the language. If the document sets a direction of its own, use
  // "left" and "right" instead.
  const side = textDirection ? sidesByDirection[textDirection][horizontal] : horizontal;
  return cssClass({ alignItems: vertical, justifyItems: side });
}

/** The vertical and horizontal CSS alignment for each name. */
export const stackAlignments = {
  topStart: ['start', 'start'],
  topCenter: ['start', 'center'],
  topEnd: ['start', 'end'],
  centerStart: ['center', 'start'],
  center: ['center', 'center'],
  centerEnd: ['center', 'end'],
  bottomStart: ['end', 'start'],
  bottomCenter: ['end', 'center'],
  bottomEnd: ['end', 'end'],
} as const;

const sidesByDirection = {
  ltr: { start: 'left', center: 'center', end: 'right' },
  rtl: { start: 'right', center: 'center', end: 'left' },
} as const;
