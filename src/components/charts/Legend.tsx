import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { toTextScaledLength } from '../../design/fontScale';
import { DataVisLegendStyle } from '../../design/styles/charts';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import type { ColorToken, SpaceToken } from '../../design/tokens';
import { partName } from '../../engine/nodes/partName';
import { ariaRoleIfLabeled } from '../ariaRole';
import { Text } from '../text/Text';
import css from './Legend.module.css';

interface Props {
  readonly items: readonly LegendItem[];
  /** Side by side, or one below the other. */
  readonly direction: 'horizontal' | 'vertical';
  /** Free space above. */
  readonly space: SpaceToken;
  /** The chart's. */
  readonly testId: string | undefined;
}

interface LegendItem {
  readonly category: string;
  readonly color: ColorToken;
  /** What the colour is called, for those who can't tell it from others. */
  readonly colorSemanticLabel: string | undefined;
}

/** Tells which colour of a chart stands for what. */
export function Legend({ items, direction, space, testId }: Props): ReactNode {
  const style = useStyle(DataVisLegendStyle);
  const side = toTextScaledLength(style.colorIndicatorSize);
  const square = { width: side, height: side, borderRadius: style.colorIndicatorBorderRadius };
  const gaps = cssClass({
    marginTop: space,
    rowGap: style.itemBottomSpacing,
    columnGap: style.itemHorizontalSpacing,
  });
  const item = cssClass({ gap: style.colorIndicatorRightSpacing });
  return (
    <ul className={`${css.legend} ${direction === 'vertical' ? css.vertical : ''} ${gaps}`}>
      {items.map(({ category, color, colorSemanticLabel }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an entry is its place
        <li key={index} className={`${css.item} ${item}`}>
          <span
            className={`${css.square} ${cssClass({ ...square, backgroundColor: color })}`}
            {...ariaRoleIfLabeled(colorSemanticLabel, 'img')}
          />
          <Text {...textStyleOfPart(style, 'itemName')} testId={partName(testId, `name_${index}`)}>
            {category}
          </Text>
        </li>
      ))}
    </ul>
  );
}
