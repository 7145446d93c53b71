import { useMemo } from 'react';
import { letterSize } from '../../design/letterSize';
import { look } from '../../design/look';
import { TrackerStyle } from '../../design/styles/feedback';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import layout from '../layout/layout.module.css';
import { TrackerDefinition } from './definitions';
import css from './tracker.module.css';

/** The steps of something that takes its time, such as an order, and how far it has come. */
export const tracker = component(TrackerDefinition, ({ steps, size, orientation, semanticLabel }, self) => {
  const style = useStyle(TrackerStyle);
  const isHorizontal = orientation === 'horizontal';
  // A step has its place in the tracker, whatever its own parameters say of it.
  const places = useMemo(
    () =>
      steps.map((step, at) => {
        const place = { size, orientation, index: at + 1, isLastStep: at + 1 === steps.length };
        const node = { ...step, parameters: { ...step.parameters, ...place } };
        return { number: at + 1, step: node, label: { ...node, type: 'trackerLabel', key: undefined } };
      }),
    [steps, size, orientation],
  );
  const box = look({ minWidth: letterSize(style[`${size}BoxSize`]) });
  return (
    <ol
      {...self.root}
      aria-label={semanticLabel}
      className={`${css.tracker} ${isHorizontal ? `${layout.wide} ${css.sideways}` : ''}`}
    >
      {places.map(({ number, step, label }) => (
        <li key={number} className={isHorizontal ? box : undefined}>
          <NodeView node={step} />
          {isHorizontal && <NodeView node={label} />}
        </li>
      ))}
    </ol>
  );
});
