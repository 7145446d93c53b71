import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { toTextScaledLength } from '../../design/fontScale';
import { DataVisLegendStyle } from '../../design/styles/charts';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import type { ColorToken, SpaceToken } from '../../design/tokens';
import { partName } from '../../engine/nodes/partName';
import { ariaAttributes } from '../ariaRole';
import { Text } from '../text/Text';
import css from './Legend.module.css';

interface Props {
  readonly items: readonly LegendItem[];
  /** Whether the items are next to each other or below each other. */
  readonly direction: 'horizontal' | 'vertical';
  /** The space above the legend. */
  readonly space: SpaceToken;
  /** The test id of the chart. */
  readonly testId: string | undefined;
}

interface LegendItem {
  readonly category: string;
  readonly color: ColorToken;
  /** The name of the colour for screen readers. */
  readonly colorSemanticLabel: string | undefined;
}

/** Explains which colour of a chart belongs to which category. */
export function Legend({ items, direction, space, testId }: Props): ReactNode {
  const style = useStyle(DataVisLegendStyle);
  const side = toTextScaledLength(style.colorIndicatorSize);
  const square = { width: side, height: side, borderRadius: style.colorIndicatorBorderRadius };
  const gapsClass = cssClass({
    marginTop: space,
    rowGap: style.itemBottomSpacing,
    columnGap: style.itemHorizontalSpacing,
  });
  const itemClass = cssClass({ gap: style.colorIndicatorRightSpacing });
  return (
    <ul className={`${css.legend} ${direction === 'vertical' ? css.vertical : ''} ${gapsClass}`}>
      {items.map(({ category, color, colorSemanticLabel }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an entry is identified by its position
        <li key={index} className={`${css.item} ${itemClass}`}>
          <span
            className={`${css.square} ${cssClass({ ...square, backgroundColor: color })}`}
            {...ariaAttributes(colorSemanticLabel, 'img')}
          />
          <Text {...textStyleOfPart(style, 'itemName')} testId={partName(testId, `name_${index}`)}>
            {category}
          </Text>
        </li>
      ))}
    </ul>
  );
}
