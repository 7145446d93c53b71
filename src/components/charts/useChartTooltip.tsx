import { type ReactNode, type SyntheticEvent, useEffect, useState } from 'react';
import { type CssDeclarations, cssClass } from '../../design/cssClass';
import { DataVisTooltipStyle } from '../../design/styles/charts';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import type { ColorToken } from '../../design/tokens';
import { useNodeScope } from '../../engine/nodes/component';
import { useOverlay } from '../../engine/overlays/useOverlay';
import { Text } from '../text/Text';
import css from './useChartTooltip.module.css';

/** The bar or section of a chart that a tooltip describes. */
interface ChartItem {
  readonly category: string;
  readonly value: string;
  readonly color: ColorToken;
}

interface TooltipContent extends ChartItem {
  readonly x: number;
  readonly y: number;
}

/**
 * Returns two functions for the tooltip of a chart. `showTooltip` opens the tooltip of a bar or section at the position
 * of the tap. `renderTooltip` returns the tooltip for the chart to draw.
 */
export function useChartTooltip(): readonly [
  showTooltip: (item: ChartItem, event: SyntheticEvent) => void,
  renderTooltip: () => ReactNode,
] {
  const overlay = useOverlay();
  const [content, setContent] = useState<TooltipContent>();
  const showTooltip = (item: ChartItem, event: SyntheticEvent) => {
    setContent({ ...item, ...findTapPosition(event) });
    overlay.open({ isIgnoredByBackButton: true });
  };
  const renderTooltip = () => content && overlay.draw(<TooltipBox {...content} />);
  return [showTooltip, renderTooltip];
}

/** Returns the position of a tap. After a press with the keyboard, returns the middle of the bar or section instead. */
function findTapPosition({ currentTarget, nativeEvent }: SyntheticEvent) {
  const isTap = nativeEvent instanceof MouseEvent && nativeEvent.detail > 0;
  if (isTap) return { x: nativeEvent.x, y: nativeEvent.y };
  const { x, y, width, height } = currentTarget.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
}

/** The tooltip of a chart, with a category and its value. It closes when the shopper taps, scrolls or presses a key. */
function TooltipBox({ category, value, color, x, y }: TooltipContent): ReactNode {
  const style = useStyle(DataVisTooltipStyle);
  const { close } = useNodeScope().layer;
  useEffect(() => {
    const events = ['pointerdown', 'keydown', 'scroll'];
    for (const name of events) addEventListener(name, close, { capture: true, passive: true });
    return () => {
      for (const name of events) removeEventListener(name, close, { capture: true });
    };
  }, [close]);
  const boxClass = cssClass({
    minHeight: style.containerMinHeight,
    maxWidth: style.containerMaxWidth,
    padding: style.containerPadding,
    gap: style.valueLeftSpacing,
    borderRadius: style.containerBorderRadius,
    backgroundColor: style.containerColor,
    boxShadow: style.containerElevation,
    '--bar': style.colorBarWidth,
    '--color': color,
  });
  return (
    <div
      className={`${css.tip} ${boxClass}`}
      role="tooltip"
      style={{ '--x': `${x}px`, '--y': `${y}px` } as CssDeclarations}
    >
      <Text {...textStyleOfPart(style, 'category')} isHeading={false}>
        {category}
      </Text>
      <Text {...textStyleOfPart(style, 'value')} wrapWords={false}>
        {value}
      </Text>
    </div>
  );
}
