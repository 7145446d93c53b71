import type { ReactNode } from 'react';
import { look } from '../../design/look';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { component, type Self } from '../../engine/nodes/component';
import type { Older } from '../../engine/nodes/merge';
import { NodeView } from '../../engine/nodes/NodeView';
import type { Settled } from '../../engine/nodes/settle';
import { isMap } from '../../records/kinds';
import { type Of, prepared } from '../../records/record';
import { TopNavigationDefinition, TopNavigationLegacyProperties } from './definitions';
import { olderActions, olderBackground, olderColor } from './olderKeys';
import { TopBar } from './TopBar';
import css from './topNavigation.module.css';

const older: Older = {
  record: TopNavigationLegacyProperties,
  rules: {
    actions: olderActions,
    'styleOverrides.backgroundColor': {
      ...olderBackground,
      first: [['overrideElevation', 'qx-color-interface-surface-clear']],
    },
    'styleOverrides.backButtonIconColor': olderColor,
    'styleOverrides.titleColor': olderColor,
  },
};

/** An "appBar" is a top navigation that never stands out from the page. */
const AppBarDefinition = prepared(TopNavigationDefinition, (bar) => ({
  ...bar,
  styleOverrides: { ...(isMap(bar.styleOverrides) ? bar.styleOverrides : undefined), hasElevation: false },
}));

export const topNavigation = component(TopNavigationDefinition, draw, { older, padding: 'no' });
export const appBar = component(AppBarDefinition, draw, { older, padding: 'no' });

function draw(bar: Settled<Of<typeof TopNavigationDefinition>>, self: Self): ReactNode {
  return <TopNavigation bar={bar} self={self} />;
}

interface Props {
  readonly bar: Settled<Of<typeof TopNavigationDefinition>>;
  readonly self: Self;
}

/** The bar at the top of a page. */
function TopNavigation({ bar, self }: Props): ReactNode {
  const { flexibleSpace, bottom, styleOverrides: own } = bar;
  const style = useStyle(TopNavigationStyle);
  const backgroundColor = own?.backgroundColor ?? style.backgroundColor;
  const isClear = backgroundColor === 'qx-color-interface-surface-clear';
  const surface = look({
    backgroundColor,
    '--status-bar': backgroundColor,
    boxShadow: own?.hasElevation === false ? undefined : style.elevation,
  });
  return (
    <div {...self.root} className={`${css.bar} ${surface}`} data-status-bar={isClear ? undefined : true}>
      {flexibleSpace && (
        <div className={css.space}>
          <NodeView node={flexibleSpace} />
        </div>
      )}
      <TopBar bar={bar} self={self} />
      {bottom && (
        <div className={css.bottom}>
          <NodeView node={bottom} />
        </div>
      )}
    </div>
  );
}
