import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header, nodes } from '../../engine/nodes/node';
import { integer, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import layout from '../layout/layout.module.css';
import css from './dateIndicator.module.css';

const DateIndicatorDefinition = record('DateIndicatorDefinition', {
  ...header,
  /** The days: nodes of the type "dateIndicatorItem". */
  children: bound.nodes([]),
  /** The name of the row for screen readers. */
  semanticLabel: bound.text(),
});

const DateIndicatorLegacyProperties = record('DateIndicatorLegacyProperties', {
  dates: required(nodes()),
  selectedIndex: required(integer()),
  backgroundColor: text(),
});

/** A row of days, such as a week. If the days don't fit, the row scrolls sideways. */
export const dateIndicator = component(
  DateIndicatorDefinition,
  ({ children, semanticLabel }, self) => (
    <div {...self.root} className={`${layout.wide} ${css.row}`} {...ariaAttributes(semanticLabel)}>
      <NodeList nodes={children} />
    </div>
  ),
  { older: { record: DateIndicatorLegacyProperties, rules: { children: { from: 'dates', wins: true } } } },
);
