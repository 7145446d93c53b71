import { ThemeOverride } from '../../design/ThemeScope';
import { ThemeDataOverride } from '../../design/themeDocument';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required, requiredOrNull, strict } from '../../records/codecs';
import { record } from '../../records/record';
import { flexShareOrBoxClass } from '../layout/flex';

const ThemeDefinition = record('ThemeDefinition', {
  ...header,
  /** The design tokens and styles to change, in the format of a theme. If one value is invalid, nothing is changed. */
  data: requiredOrNull(strict(ThemeDataOverride)()),
  child: required(bound.node()),
});

/** Changes design tokens and styles for its child. */
export const theme = component(ThemeDefinition, ({ data, child }, self) => (
  <ThemeOverride {...data} divProps={{ ...self.root, className: flexShareOrBoxClass(child) }}>
    <NodeView node={child} />
  </ThemeOverride>
));
