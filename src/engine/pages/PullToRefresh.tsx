import { type ReactNode, useEffect, useRef, useState } from 'react';
import { look } from '../../design/look';
import { RefreshIndicatorStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import { NodeView } from '../nodes/NodeView';
import { NodeDefinition } from '../nodes/node';
import css from './PullToRefresh.module.css';
import { followPull } from './pullGesture';

const spinner = NodeDefinition.read({ type: 'loadingSpinner', parameters: { size: 'large', scheme: 'onLight' } });

interface Props {
  /** Runs when the shopper has pulled far enough; the spinner stays until the promise ends. */
  readonly onRefresh: () => Promise<void>;
  readonly background?: ColorToken | undefined;
}

/** Stands in what can be pulled down: its parent (positioned) follows the finger, and a spinner shows above it. */
export function PullToRefresh({ onRefresh, background }: Props): ReactNode {
  const band = useRef<HTMLDivElement>(null);
  const [active, setActive] = useState(false);
  const style = useStyle(RefreshIndicatorStyle);
  const armedAt = style.indicatorSize;
  useEffect(() => {
    const content = band.current?.parentElement;
    return content ? followPull(content, { armedAt, refresh: onRefresh, onActive: setActive }) : undefined;
  }, [armedAt, onRefresh]);
  const colors = look({ background: background ?? style.backgroundColor, paddingBottom: style.bottomPadding });
  return (
    <div ref={band} className={`${css.band} ${colors}`}>
      {active && <NodeView node={spinner} />}
    </div>
  );
}
