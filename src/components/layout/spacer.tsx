import { component } from '../../engine/nodes/component';
import { header } from '../../engine/nodes/node';
import { integer } from '../../records/codecs';
import { record } from '../../records/record';
import { freeSpaceShareClass } from './flex';
import css from './layout.module.css';

const SpacerDefinition = record('SpacerDefinition', {
  ...header,
  /** The share of the free space, in relation to other spacers and expanded children: 2 gets twice as much as 1. */
  flex: integer(1),
});

export const spacer = component(
  SpacerDefinition,
  ({ flex }, self) => <div {...self.root} className={`${css.share} ${freeSpaceShareClass(flex)}`} />,
  { padding: 'no' },
);
