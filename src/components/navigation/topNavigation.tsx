/*
 * Renders a page's top bar from a backend node and also accepts an older form of that node. The
 * definition and `olderBar` go to `component`, whose render function hands the resolved properties
 * to `TopNavigation` as a single `bar` prop. That component works out background and shadow, then
 * stacks the optional `flexibleSpace`, the `TopBar` row and the optional `bottom`.
 */
import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { action } from '../../engine/actions/records';
import { component, type Self } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { node, textOrNode } from '../../engine/nodes/node';
import type { OlderForm } from '../../engine/nodes/readWithOlderForm';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { boolean, real, requiredOrNull, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { TopNavigationDefinition } from './definitions';
import { olderActions, olderBackground, olderColor } from './olderKeys';
import { TopBar } from './TopBar';
import css from './topNavigation.module.css';

const TopNavigationLegacyProperties = record('TopNavigationLegacyProperties', {
  title: requiredOrNull(textOrNode()),
  color: text(),
  backgroundColor: text(),
  action: node(),
  bottom: node(),
  systemOverlayStyle: text(),
  semanticBack: text(),
  logoAction: action(),
  overrideElevation: real(),
  hideLogo: boolean(false),
});

/**
 * The spread comes first, so the `valueByKey` given here replaces one that `olderBackground` might
 * bring. Its colour token is the same string that `TopNavigation` compares with, so change both
 * together.
 */
export const olderBar: OlderForm = {
  record: TopNavigationLegacyProperties,
  rules: {
    actions: olderActions,
    'styleOverrides.backgroundColor': {
      ...olderBackground,
      valueByKey: [['overrideElevation', 'qx-color-interface-surface-clear']],
    },
    'styleOverrides.backButtonIconColor': olderColor,
    'styleOverrides.titleColor': olderColor,
  },
};

export const topNavigation = component(
  TopNavigationDefinition,
  (bar, self) => <TopNavigation bar={bar} self={self} />,
  { older: olderBar, padding: 'no' },
);

interface Props {
  readonly bar: Resolved<RecordOf<typeof TopNavigationDefinition>>;
  readonly self: Self;
  /** Whether the bar has no shadow. Default: true if `hasElevation` is false in the `styleOverrides`. */
  readonly isFlat?: boolean;
}

/** The bar at the top of a page. */
export function TopNavigation({ bar, self, isFlat = bar.styleOverrides?.hasElevation === false }: Props): ReactNode {
  const { flexibleSpace, bottom, styleOverrides: overrides } = bar;
  const style = useStyle(TopNavigationStyle, overrides);
  const { backgroundColor } = style;
  // For this token `data-status-bar` becomes undefined and React leaves the attribute out, while
  // `--status-bar` is still set.
  const isTransparent = backgroundColor === 'qx-color-interface-surface-clear';
  // An `isFlat` passed by the caller wins over the overrides: with `isFlat={false}`, the shadow
  // stays even if `hasElevation` is false. If both are missing, `undefined === false` gives false,
  // so the bar has its shadow.
  const barClass = cssClass({
    backgroundColor,
    '--status-bar': backgroundColor,
    boxShadow: isFlat ? undefined : style.elevation,
  });
  return (
    <div {...self.root} className={`${css.bar} ${barClass}`} data-status-bar={isTransparent ? undefined : true}>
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
