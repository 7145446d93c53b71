/*
 * Turns the selector entries of a bar into nodes and lists them in a pulldown tray, which a press
 * on the title or the arrow opens. The chosen index goes to `selectorAction` as a string, so index
 * 1 arrives as `{ selectedItem: '1' }`. Without an action, a choice sends nothing.
 */
import { type ReactNode, useMemo } from 'react';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { nodes } from '../../engine/nodes/node';
import { SelectorSheet } from '../overlays/SelectorSheet';
import { useTray } from '../overlays/useTray';
import { WholePress } from '../overlays/WholePress';
import { Icon } from '../pictures/Icon';
import type { Bar } from './definitions';
import css from './Selector.module.css';

interface Props {
  readonly bar: Bar;
  readonly testId: string | undefined;
  /** The title. */
  readonly children: ReactNode;
}

/** The title of a top bar with an arrow. Both open a tray in which the shopper chooses one of several things. */
export function Selector({ bar, testId, children }: Props): ReactNode {
  // `own` takes precedence over the theme for the icon and its font. The arrow's colour follows
  // the title's, or else a fixed token.
  const { selectorItems, selectorHeader, selectorAction, willPopAfterSelect, styleOverrides: own } = bar;
  const style = useStyle(TopNavigationStyle);
  // The fallback `[]` is created inside the callback, so missing items don't count as a change and
  // aren't read again at each render.
  const items = useMemo(() => nodes.read(selectorItems ?? []), [selectorItems]);
  const tray = useTray({ trayType: 'pulldown' });
  return (
    <>
      <WholePress onPress={tray.open} testId={testId}>
        <div className={css.selector}>
          {children}
          <Icon
            name={own?.selectorIcon ?? style.selectorIcon}
            family={own?.selectorIconFontFamily ?? style.selectorIconFontFamily}
            size="medium"
            color={own?.titleColor ?? 'qx-color-interface-label-primary'}
          />
        </div>
      </WholePress>
      {tray.draw(
        <SelectorSheet
          header={selectorHeader}
          items={items}
          willPopAfterSelect={willPopAfterSelect}
          onSelect={(index) => selectorAction?.({ selectedItem: String(index) })}
        />,
      )}
    </>
  );
}
