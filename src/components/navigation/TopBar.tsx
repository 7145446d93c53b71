// biome-ignore lint/style/noRestrictedImports: `retryUntilLoaded` tries again after a failure, which React does not
import { lazy, type ReactNode, Suspense, use, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { IconButtonStyle } from '../../design/styles/buttons';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import { MenuContext } from '../../engine/pages/menu';
import { retryUntilLoaded } from '../../platform/loadChunk';
import { appText } from '../../platform/texts/appText';
import { Pressable } from '../buttons/Pressable';
import layout from '../layout/layout.module.css';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import type { TopBarProperties } from './definitions';
import { Logo } from './Logo';
import css from './TopBar.module.css';

const Selector = lazy(() =>
  retryUntilLoaded(() => import('./Selector').then((module) => ({ default: module.Selector }))),
);

interface Props {
  readonly bar: TopBarProperties;
  readonly self: Self;
}

interface RowProps extends Props {
  /** Whether the title also takes the space of the actions if there are none. */
  readonly isTitleWide?: boolean;
}

/** The content of a top bar: a back or menu button, the logo, the title and the actions. */
export function TopBar({ bar, self, isTitleWide }: RowProps): ReactNode {
  const { actions, hideLogo, selectorItems = [], styleOverrides: overrides } = bar;
  const style = useStyle(TopNavigationStyle, overrides);
  const { layer } = useNodeScope();
  const canGoBack = useSyncExternalStore(layer.subscribe, layer.depth) > 0;
  const { alignment = canGoBack ? 'center' : 'centerLeft' } = bar;
  const menu = use(MenuContext);
  const title = <Title bar={bar} self={self} />;
  const buttonClass = `${css.back} ${cssClass({ color: overrides?.backButtonIconColor ?? overrides?.titleColor ?? 'qx-color-interface-label-primary' })}`;
  return (
    <div className={`${css.row} ${cssClass({ paddingInline: style.topNavigationPadding })}`}>
      {!hideLogo && canGoBack && (
        <Pressable
          className={buttonClass}
          label={bar.semanticBack ?? appText('dismiss')}
          onPress={layer.close}
          testId={self.partName('back_button')}
        >
          <Icon name={style.backButtonIcon} family={style.backButtonIconFontFamily} />
        </Pressable>
      )}
      {menu && !canGoBack && (
        <Pressable className={buttonClass} label={menu.label} aria-haspopup="dialog" data-menu onPress={menu.open}>
          <Icon name="menu" />
        </Pressable>
      )}
      {!hideLogo && !canGoBack && <Logo bar={bar} testId={self.partName('logo')} />}
      {hideLogo && canGoBack && alignment !== 'centerLeft' && <ActionPlaceholder />}
      <div className={`${layout.aligned} ${css.middle} ${cssClass(flexAlignment(alignment))}`}>
        {selectorItems.length > 0 || bar.selectorContentOverride ? (
          <Suspense fallback={title}>
            <Selector bar={bar} testId={self.partName('selector')}>
              {title}
            </Selector>
          </Suspense>
        ) : (
          title
        )}
      </div>
      {actions.length > 0 ? (
        <div className={`${css.actions} ${cssClass({ '--spacing': style.actionSpacing })}`}>
          <NodeList nodes={actions} />
        </div>
      ) : (
        // On a first page, the title begins next to the logo and can use all the remaining space.
        !isTitleWide &&
        !hideLogo &&
        alignment !== 'centerRight' &&
        (canGoBack || alignment !== 'centerLeft') && <ActionPlaceholder isApart={canGoBack} />
      )}
    </div>
  );
}

function Title({ bar: { title, styleOverrides }, self }: Props): ReactNode {
  if (typeof title === 'object') return <NodeView node={title} />;
  return (
    <Text
      fontFamily="qx-font-family-heading"
      fontSize="qx-font-size-5"
      fontWeight="qx-font-weight-semibold"
      color={styleOverrides?.titleColor}
      maxLines={1}
      textOverflow="wrap"
      testId={self.partName('title_text')}
    >
      {title}
    </Text>
  );
}

/**
 * Empty space that is as wide as an action. It balances the other side of the bar, so that the title is in the middle.
 */
function ActionPlaceholder({ isApart = true }: { readonly isApart?: boolean }): ReactNode {
  const { actionSize, actionSpacing } = useStyle(TopNavigationStyle);
  const width = useStyle(IconButtonStyle)[`${actionSize}SizeContainer`];
  return <div className={`${css.balance} ${cssClass({ width, marginInlineStart: isApart ? actionSpacing : 0 })}`} />;
}

function flexAlignment(alignment: string) {
  const [, vertical = '', horizontal = ''] = /^(top|bottom|center)(Left|Right|Center)?$/.exec(alignment) ?? [];
  return {
    alignItems: { top: 'start', bottom: 'end' }[vertical] ?? 'center',
    justifyContent: { Left: 'start', Right: 'end' }[horizontal] ?? 'center',
  };
}
