import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import { HeightLimit } from '../text/heightLimit';
import { PositionedDefinition, StackDefinition } from './definitions';
import layout from './layout.module.css';
import css from './stack.module.css';

/** Layers on top of one another, as large as the largest. Positioned ones hang on the edges and count for nothing. */
export const stack = component(StackDefinition, (properties, self) => {
  const { children, textDirection, fit, alignment, clipBehavior } = properties;
  const fills = fit === 'expand' || children.every(({ type }) => type === 'positioned');
  const [vertical, side] = corners[alignment];
  const horizontal = side === 'center' || !textDirection ? side : physical[textDirection][side];
  const classes = [
    layout.stack,
    fills ? `${layout.wide} ${layout.tall}` : '',
    fit === 'expand' ? css.expanding : '',
    clipBehavior === 'none' ? '' : css.clipped,
    alignment === 'topStart' && fit === 'loose' && !textDirection
      ? ''
      : look(fit === 'loose' ? { alignItems: vertical, justifyItems: horizontal } : { placeItems: 'stretch' }),
  ];
  return (
    <div {...self.root} className={classes.join(' ')}>
      <NodeList nodes={children} />
    </div>
  );
});

export const positioned = component(
  PositionedDefinition,
  ({ left, top, right, bottom, width, height, child }, self) => {
    const hasWidth = width !== undefined || (left !== undefined && right !== undefined);
    const hasHeight = height !== undefined || (top !== undefined && bottom !== undefined);
    const sticksOut = [left, top, right, bottom].some((distance) => distance !== undefined && distance < 0);
    const place = look({
      left,
      top,
      right,
      bottom,
      width: hasWidth ? width : 'max-content',
      height,
      '--fill-width': hasWidth ? '100vw' : 'auto',
    });
    return (
      <div
        {...self.root}
        className={`${layout.box} ${css.positioned} ${hasHeight ? layout.limited : ''} ${place}`}
        data-outside={sticksOut || undefined}
      >
        <HeightLimit value={hasHeight ? 'all' : 'none'}>
          <NodeView node={child} />
        </HeightLimit>
      </div>
    );
  },
);

/** Where the nine places lie: from top to bottom, and from start to end. */
export const corners = {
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

const physical = { ltr: { start: 'left', end: 'right' }, rtl: { start: 'right', end: 'left' } } as const;
