// biome-ignore lint/style/noRestrictedImports: `retryWhileCodeFailsToLoad` retries, React does not
import { lazy, type ReactNode, Suspense, use, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { IconButtonStyle } from '../../design/styles/buttons';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import { MenuContext } from '../../engine/pages/menu';
import { retryWhileCodeFailsToLoad } from '../../platform/loadChunk';
import { appText } from '../../platform/texts/appText';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { type Alignment, alignmentToFractions, cssPositions } from '../layout/align';
import layout from '../layout/layout.module.css';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import type { TopBarProperties } from './definitions';
import { Logo } from './Logo';
import css from './TopBar.module.css';

const Selector = lazy(() =>
  retryWhileCodeFailsToLoad(() => import('./Selector').then((module) => ({ default: module.Selector }))),
);

interface Props {
  readonly bar: TopBarProperties;
  readonly self: Self;
}

interface RowProps extends Props {
  /** Whether the title also takes the space of the actions if there are no actions. */
  readonly isTitleWide?: boolean;
}

/**
 * The content of a top bar. Pages that can be closed have a back button before the title. First pages have the logo
 * there, and the menu button if there is a menu. The actions are after the title.
 */
export function TopBar({ bar, self, isTitleWide }: RowProps): ReactNode {
  const { actions, hideLogo, styleOverrides: overrides } = bar;
  const style = useStyle(TopNavigationStyle, overrides);
  const { layer } = useNodeScope();
  const canGoBack = useSyncExternalStore(layer.subscribe, layer.depth) > 0;
  const { alignment = canGoBack ? 'center' : 'centerLeft' } = bar;
  // If only one end of the bar has a button or the logo, the other end gets an empty space as wide as an action button.
  // This space keeps a centred title near the middle of the screen.
  const emptyEnd = findEmptyEnd({ bar, isTitleWide }, alignment, canGoBack);
  const emptySpace = <ActionPlaceholder hasMargin={canGoBack} />;
  return (
    <div className={`${css.row} ${cssClass({ paddingInline: style.topNavigationPadding })}`}>
      <BackOrMenuButton bar={bar} self={self} canGoBack={canGoBack} />
      {!hideLogo && !canGoBack && <Logo bar={bar} testId={self.partName('logo')} />}
      {emptyEnd === 'start' && emptySpace}
      <div className={`${layout.aligned} ${css.middle} ${cssClass(flexAlignment(alignment))}`}>
        <TitleOrSelector bar={bar} self={self} />
      </div>
      {emptyEnd === 'end' && emptySpace}
      {actions.length > 0 && (
        <div className={`${css.actions} ${cssClass({ '--spacing': style.actionSpacing })}`}>
          <NodeList nodes={actions} />
        </div>
      )}
    </div>
  );
}

/**
 * Returns the end of the bar that gets an empty space, so that the title is in the middle. Undefined if no space is
 * needed.
 */
function findEmptyEnd(
  { bar: { hideLogo, actions }, isTitleWide }: Omit<RowProps, 'self'>,
  alignment: Alignment,
  canGoBack: boolean,
): 'start' | 'end' | undefined {
  // `hideLogo` also hides the back button. The button's space stays empty, unless the title begins there.
  if (hideLogo) return canGoBack && alignment !== 'centerLeft' ? 'start' : undefined;
  if (actions.length > 0 || isTitleWide || alignment === 'centerRight') return undefined;
  // Without a back button, a left-aligned title can begin right next to the logo and use the remaining space.
  return canGoBack || alignment !== 'centerLeft' ? 'end' : undefined;
}

/** The button at the start of the bar: "back" if there is a page to go back to, otherwise the page's menu if it has one. */
function BackOrMenuButton({ bar, self, canGoBack }: Props & { readonly canGoBack: boolean }): ReactNode {
  const { hideLogo, semanticBack, styleOverrides: overrides } = bar;
  const style = useStyle(TopNavigationStyle, overrides);
  const { layer } = useNodeScope();
  const menu = use(MenuContext);
  const color = overrides?.backButtonIconColor ?? overrides?.titleColor ?? 'qx-color-interface-label-primary';
  const className = `${css.back} ${cssClass({ color })}`;
  if (!canGoBack) {
    return (
      menu && (
        <UnstyledButton className={className} label={menu.label} aria-haspopup="dialog" data-menu onPress={menu.open}>
          <Icon name="menu" />
        </UnstyledButton>
      )
    );
  }
  // `hideLogo` also hides the back button.
  if (hideLogo) return null;
  return (
    <UnstyledButton
      className={className}
      label={semanticBack ?? appText('dismiss')}
      onPress={layer.close}
      testId={self.partName('back_button')}
    >
      <Icon name={style.backButtonIcon} family={style.backButtonIconFontFamily} />
    </UnstyledButton>
  );
}

/** The title. If the bar has entries to choose from, a tap on the title opens them. */
function TitleOrSelector({ bar, self }: Props): ReactNode {
  const { selectorItems = [], selectorContentOverride } = bar;
  const title = <Title bar={bar} self={self} />;
  if (selectorItems.length === 0 && !selectorContentOverride) return title;
  return (
    <Suspense fallback={title}>
      <Selector bar={bar} testId={self.partName('selector')}>
        {title}
      </Selector>
    </Suspense>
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
 * Empty space that is as wide as an action button. It balances the button at the opposite end of the bar, so that the
 * title is in the middle. With `hasMargin`, it also balances the margin of the back button.
 */
function ActionPlaceholder({ hasMargin }: { readonly hasMargin: boolean }): ReactNode {
  const { actionSize, actionSpacing } = useStyle(TopNavigationStyle);
  const width = useStyle(IconButtonStyle)[`${actionSize}SizeContainer`];
  return <div className={`${css.balance} ${cssClass({ width, marginInlineStart: hasMargin ? actionSpacing : 0 })}`} />;
}

function flexAlignment(alignment: Alignment) {
  const [x, y] = alignmentToFractions(alignment);
  return { alignItems: cssPositions[y], justifyContent: cssPositions[x] };
}
