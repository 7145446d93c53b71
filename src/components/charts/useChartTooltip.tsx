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

/** What a part of a chart stands for. */
interface ChartItem {
  readonly category: string;
  readonly value: string;
  readonly color: ColorToken;
}

interface TooltipContent extends ChartItem {
  readonly x: number;
  readonly y: number;
}

/** A small box over the page, where the shopper has pressed a chart. It says what that part of the chart stands for. */
export function useChartTooltip() {
  const overlay = useOverlay();
  const [tip, setTip] = useState<TooltipContent>();
  return {
    show(item: ChartItem, event: SyntheticEvent) {
      setTip({ ...item, ...pressPosition(event) });
      overlay.open({ isIgnoredByBackButton: true });
    },
    draw: () => tip && overlay.draw(<TooltipBox {...tip} />),
  };
}

/** Where the finger was; a keyboard presses the middle. */
function pressPosition({ currentTarget, nativeEvent }: SyntheticEvent) {
  if (nativeEvent instanceof MouseEvent && nativeEvent.detail > 0) return { x: nativeEvent.x, y: nativeEvent.y };
  const { x, y, width, height } = currentTarget.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
}

/** Goes as soon as the shopper does anything else. */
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
  const box = cssClass({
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
    <div className={`${css.tip} ${box}`} role="tooltip" style={{ '--x': `${x}px`, '--y': `${y}px` } as CssDeclarations}>
      <Text {...textStyleOfPart(style, 'category')} isHeading={false}>
        {category}
      </Text>
      <Text {...textStyleOfPart(style, 'value')} wrapWords={false}>
        {value}
      </Text>
    </div>
  );
}
