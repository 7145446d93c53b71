import { component } from '../../engine/nodes/component';
import { header } from '../../engine/nodes/node';
import { integer } from '../../records/kinds';
import { record } from '../../records/record';
import { growth } from './flex';
import css from './layout.module.css';

const SpacerDefinition = record('SpacerDefinition', {
  ...header,
  flex: integer(1),
});

export const spacer = component(
  SpacerDefinition,
  ({ flex }, self) => <div {...self.root} className={`${css.share} ${growth(flex)}`} />,
  { padding: 'no' },
);
