import type { ReactNode } from 'react';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import type { Layer } from '../../engine/overlays/layer';
import { Icon } from '../pictures/Icon';
import type { TopBarProperties } from './definitions';
import { SelectorTrayOpener } from './SelectorTrayOpener';
import css from './TitleWithSelector.module.css';

interface Props {
  readonly bar: TopBarProperties;
  readonly testId: string | undefined;
  /** The title. */
  readonly children: ReactNode;
}

/**
 * The title of a top bar with an arrow next to it. A tap opens a tray in which shoppers select an item, such as a
 * delivery address.
 */
export function TitleWithSelector({ bar, testId, children }: Props): ReactNode {
  const { styleOverrides: overrides } = bar;
  const style = useStyle(TopNavigationStyle, overrides);
  return (
    <SelectorTrayOpener {...getSelectorProps(bar)} testId={testId}>
      <div className={css.selector}>
        {children}
        <Icon
          name={style.selectorIcon}
          family={style.selectorIconFontFamily}
          size="medium"
          color={overrides?.titleColor ?? 'qx-color-interface-label-primary'}
        />
      </div>
    </SelectorTrayOpener>
  );
}

/** Returns the items of a top bar's selector, and the function that runs when one of them is selected. */
export function getSelectorProps({ selectorItems = [], selectorAction, ...bar }: TopBarProperties) {
  return {
    items: selectorItems,
    header: bar.selectorHeader,
    content: bar.selectorContentOverride,
    willPopAfterSelect: bar.willPopAfterSelect,
    onSelect: (index: number, layer: Layer) =>
      selectorAction?.({ selectedItem: String(index) }, undefined, { isChoice: true, layer }),
  };
}
