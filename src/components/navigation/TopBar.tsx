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

const TitleWithSelector = lazy(() =>
  retryWhileCodeFailsToLoad(() =>
    import('./TitleWithSelector').then((module) => ({ default: module.TitleWithSelector })),
  ),
);

interface Props {
  readonly bar: TopBarProperties;
  readonly self: Self;
}

/** The content of a top bar: a back button or the logo, the title, and the actions. */
export function TopBar({ bar, self, isTitleWide = false }: Props & { readonly isTitleWide?: boolean }): ReactNode {
  const style = useStyle(TopNavigationStyle, bar.styleOverrides);
  const { layer } = useNodeScope();
  const canGoBack = useSyncExternalStore(layer.subscribe, layer.depth) > 0;
  const { alignment = canGoBack ? 'center' : 'centerLeft' } = bar;
  const endProps = { bar, self, canGoBack, alignment };
  return (
    <div className={`${css.row} ${cssClass({ paddingInline: style.topNavigationPadding })}`}>
      <BarStart {...endProps} />
      <div className={`${layout.aligned} ${css.middle} ${cssClass(flexAlignment(alignment))}`}>
        <TitleOrSelector bar={bar} self={self} />
      </div>
      <BarEnd {...endProps} isTitleWide={isTitleWide} />
    </div>
  );
}

interface EndProps extends Props {
  readonly canGoBack: boolean;
  /** The position of the title. */
  readonly alignment: Alignment;
}

/** The part before the title: the back button, or the menu button and the logo if there is no page to go back to. */
function BarStart({ bar, self, canGoBack, alignment }: EndProps): ReactNode {
  if (!canGoBack) {
    return (
      <>
        <MenuButton bar={bar} />
        {!bar.hideLogo && <Logo bar={bar} testId={self.partName('logo')} />}
      </>
    );
  }
  if (!bar.hideLogo) return <BackButton bar={bar} self={self} />;
  // `hideLogo` also hides the back button. The button's space stays empty, unless the title begins there.
  return alignment !== 'centerLeft' && <ActionPlaceholder hasMargin />;
}

interface BarEndProps extends EndProps {
  /** Whether the title extends to the end of the bar if there are no actions. */
  readonly isTitleWide: boolean;
}

/**
 * The part after the title: the actions, or an empty space that keeps a centred title near the middle of the screen.
 */
function BarEnd(props: BarEndProps): ReactNode {
  const { actions, styleOverrides: overrides } = props.bar;
  const style = useStyle(TopNavigationStyle, overrides);
  if (actions.length > 0) {
    return (
      <div className={`${css.actions} ${cssClass({ '--spacing': style.actionSpacing })}`}>
        <NodeList nodes={actions} />
      </div>
    );
  }
  return !canTitleReachEnd(props) && <ActionPlaceholder hasMargin={props.canGoBack} />;
}

function canTitleReachEnd({ bar, canGoBack, alignment, isTitleWide }: BarEndProps): boolean {
  if (bar.hideLogo || isTitleWide || alignment === 'centerRight') return true;
  // Without a back button, a left-aligned title begins right next to the logo, and can use the remaining space.
  return alignment === 'centerLeft' && !canGoBack;
}

/** Opens the page's menu, if it has one. */
function MenuButton({ bar }: Pick<Props, 'bar'>): ReactNode {
  const menu = use(MenuContext);
  if (!menu) return null;
  return (
    <UnstyledButton
      className={startButtonClass(bar)}
      label={menu.label}
      aria-haspopup="dialog"
      data-menu
      onPress={menu.open}
    >
      <Icon name="menu" />
    </UnstyledButton>
  );
}

function BackButton({ bar, self }: Props): ReactNode {
  const style = useStyle(TopNavigationStyle, bar.styleOverrides);
  const { layer } = useNodeScope();
  return (
    <UnstyledButton
      className={startButtonClass(bar)}
      label={bar.semanticBack ?? appText('dismiss')}
      onPress={layer.close}
      testId={self.partName('back_button')}
    >
      <Icon name={style.backButtonIcon} family={style.backButtonIconFontFamily} />
    </UnstyledButton>
  );
}

function startButtonClass({ styleOverrides: overrides }: TopBarProperties): string {
  const color = overrides?.backButtonIconColor ?? overrides?.titleColor ?? 'qx-color-interface-label-primary';
  return `${css.back} ${cssClass({ color })}`;
}

/** The title. If the bar has entries to choose from, a tap on the title opens them. */
function TitleOrSelector({ bar, self }: Props): ReactNode {
  const { selectorItems = [], selectorContentOverride } = bar;
  const title = <Title bar={bar} self={self} />;
  if (selectorItems.length === 0 && !selectorContentOverride) return title;
  return (
    <Suspense fallback={title}>
      <TitleWithSelector bar={bar} testId={self.partName('selector')}>
        {title}
      </TitleWithSelector>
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
 * title is in the middle. With `hasMargin`, the margin of the back button is added to the width.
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
