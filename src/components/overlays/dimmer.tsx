import { cssClass } from '../../design/cssClass';
import { lightOrDark } from '../../design/enumerations';
import { DimmerStyle } from '../../design/styles/overlays';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { knownNameOf } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf } from '../../records/codecs';
import { record } from '../../records/record';

const DimmerDefinition = record('DimmerDefinition', {
  ...header,
  color: knownNameOf(lightOrDark)('dark'),
  /** How strongly the layer hides what is behind it. */
  intensity: knownNameOf(oneOf(['intense', 'medium', 'light', 'semi']))('intense'),
});

/** A semi-transparent layer. It fills a stack, or the free space of a row or column. */
export const dimmer = component(DimmerDefinition, ({ color, intensity }, self) => {
  const style = useStyle(DimmerStyle);
  const dimmerClass = cssClass({
    flex: '1 1 0',
    placeSelf: 'stretch',
    height: 'var(--fill-height)',
    background: style[`${color}Color`],
    opacity: style[`${intensity}Opacity`],
  });
  return <div {...self.root} className={dimmerClass} />;
});
