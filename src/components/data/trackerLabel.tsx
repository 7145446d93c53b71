/*
 * Draws the title of a tracker's step with its subtitle beneath, at a font size and position that
 * depend on the tracker. The `trackerLabel` component reads the properties from a node, leaves out
 * `key` and hands the rest, with the test id, to the plain `TrackerLabel`.
 */
import type { ReactNode } from 'react';
import { axis, smallOrLarge } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { Props } from '../../engine/nodes/resolveProperties';
import { requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { Text } from '../text/Text';
import css from './tracker.module.css';

/**
 * In a node made by `tracker`, the parameters are those of the step, with the tracker's own `size`
 * and `orientation` written over them.
 */
const TrackerLabelDefinition = record('TrackerLabelDefinition', {
  ...header,
  title: requiredOrNull(bound.text()),
  /** A text below the title. */
  subtitle: bound.text(),
  size: requiredOrNull(bound.oneOf(smallOrLarge)('large')),
  /** "horizontal" for a label below the number of the step, "vertical" for one next to it. */
  orientation: requiredOrNull(bound.oneOf(axis)('vertical')),
});

/** The title and the subtitle of a tracker's step. */
export const trackerLabel = component(TrackerLabelDefinition, ({ key, ...properties }, self) => (
  <TrackerLabel {...properties} testId={self.root['data-testid']} />
));

export function TrackerLabel(props: Props<typeof TrackerLabelDefinition>): ReactNode {
  const { title, subtitle, size, orientation, testId } = props;
  // Anything but "small" counts as large, even null. The title then gets `qx-font-size-6` instead
  // of `qx-font-size-3`.
  const isLarge = size !== 'small';
  const positionClass = orientation === 'horizontal' ? css.below : css.beside;
  return (
    <div className={`${css.label} ${positionClass}`} data-testid={testId}>
      <Text
        fontFamily="qx-font-family-heading"
        fontWeight="qx-font-weight-semibold"
        fontSize={isLarge ? 'qx-font-size-6' : 'qx-font-size-3'}
        isHeading={false}
      >
        {title}
      </Text>
      <Text fontSize={isLarge ? 'qx-font-size-2' : 'qx-font-size-1'}>{subtitle}</Text>
    </div>
  );
}
