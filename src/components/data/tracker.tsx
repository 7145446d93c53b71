import { useMemo } from 'react';
import { cssClass } from '../../design/cssClass';
import { axis, smallOrLarge } from '../../design/enumerations';
import { toTextScaledLength } from '../../design/fontScale';
import { TrackerStyle } from '../../design/styles/feedback';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, isInvalidNodePlaceholder, nodes } from '../../engine/nodes/node';
import { isMap, type JsonMap, required } from '../../records/codecs';
import { prepared, record } from '../../records/record';
import layout from '../layout/layout.module.css';
import css from './tracker.module.css';

const TrackerProperties = record('TrackerDefinition', {
  ...header,
  /**
   * The steps in their order. Each is an object with the properties of a "step": `title`, `subtitle`, `isCompleted` and
   * `isActive`. Whole nodes of the type "step" are valid, too.
   */
  steps: required(nodes()),
  /** Has no effect. The tracker creates the labels itself. */
  horizontalWidget: nodes(),
  size: bound.oneOf(smallOrLarge)('large'),
  orientation: bound.oneOf(axis)('vertical'),
  /** The name of the tracker for screen readers. */
  semanticLabel: bound.text(),
});

/**
 * Converts the steps of a tracker to nodes, because documents can also contain steps as plain objects. Creates the
 * labels of a horizontal tracker from its steps, and ignores labels in the document.
 */
const TrackerDefinition = prepared(TrackerProperties, (tracker) => {
  const { steps, orientation = 'vertical', size = 'large' } = tracker;
  if (!Array.isArray(steps)) return tracker;
  const nodes = steps.map((step, index) => {
    const position = { orientation, size, index: index + 1, isLastStep: index + 1 === steps.length };
    return isMap(step) ? createStepNode(step, position) : step;
  });
  // If the orientation is bound to the page's state, it is an object, and `value` is the initial orientation.
  const initialOrientation = isMap(orientation) ? orientation.value : orientation;
  const isHorizontal = initialOrientation === 'horizontal';
  const labels = isHorizontal ? nodes.filter(isMap).map((node) => ({ ...node, type: 'trackerLabel' })) : [];
  return { ...tracker, steps: nodes, horizontalWidget: labels };
});

/**
 * Turns a step of a document into a node. If the step has no `parameters`, its own properties become the parameters of
 * the node.
 */
function createStepNode(step: JsonMap, position: JsonMap): JsonMap {
  const parameters = isMap(step.parameters) ? { ...position, ...step.parameters } : { ...step, ...position };
  return { ...step, type: 'step', parameters };
}

/** Shows the progress of something that has several steps, such as an order. */
export const tracker = component(TrackerDefinition, ({ steps, size, orientation, semanticLabel }, self) => {
  const style = useStyle(TrackerStyle);
  const isHorizontal = orientation === 'horizontal';
  // The steps are numbered by their position. An `index` in the parameters of a step is ignored.
  const trackerSteps = useMemo(() => {
    const validSteps = steps.filter((step) => !isInvalidNodePlaceholder(step));
    return validSteps.map((step, index) => {
      const position = { size, orientation, index: index + 1, isLastStep: index + 1 === validSteps.length };
      const node = { ...step, parameters: { ...step.parameters, ...position } };
      return { number: index + 1, step: node, label: { ...node, type: 'trackerLabel', key: undefined } };
    });
  }, [steps, size, orientation]);
  const boxClass = cssClass({ minWidth: toTextScaledLength(style[`${size}BoxSize`]) });
  return (
    <ol
      {...self.root}
      aria-label={semanticLabel}
      className={`${css.tracker} ${isHorizontal ? `${layout.wide} ${css.sideways}` : ''}`}
    >
      {trackerSteps.map(({ number, step, label }) => (
        <li key={number} className={isHorizontal ? boxClass : undefined}>
          <NodeView node={step} />
          {isHorizontal && <NodeView node={label} />}
        </li>
      ))}
    </ol>
  );
});
