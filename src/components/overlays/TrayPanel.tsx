import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { TrayStyle } from '../../design/styles/overlays';
import { useStyle } from '../../design/ThemeScope';
import { type SpaceToken, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import { bindable } from '../../engine/nodes/reactiveValue';
import type { Props } from '../../engine/nodes/resolveProperties';
import { OverlayPanel } from '../../engine/overlays/OverlayPanel';
import { appText } from '../../platform/texts/appText';
import { oneOf, requiredOrNull, text, withFieldFactory } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { HeightLimit } from '../text/heightLimit';
import { Text } from '../text/Text';
import { DecorativeWarningStripe } from './DecorativeWarningStripe';
import css from './TrayPanel.module.css';

const TrayStyleOverrides = record('TrayStyleOverrides', {
  /** The height of the tray, in pixels. */
  height: bound.real(),
  /** The space around the content. */
  contentPadding: bound.oneOf(space)(),
  /** The space around the header of a "fixedHeader" tray. */
  headerPadding: bound.oneOf(space)(),
});

export const trayType = oneOf(['static', 'closable', 'pulldown', 'top', 'criticalityHigh', 'fixedHeader']);

/** Reads unknown tray types as "pulldown". */
const trayTypeOrPulldown = bindable(
  withFieldFactory({
    ...trayType,
    read: (name) => trayType.names.find((known) => known === text.read(name)) ?? 'pulldown',
  }),
);

export const TrayDefinition = record('TrayDefinition', {
  ...header,
  /** The title of a "fixedHeader" tray, if it has no `headerWidget`. */
  title: bound.text(),
  /**
   * How the tray looks and closes: "pulldown" has a handle to pull the tray down, "closable" has a close button, and
   * "fixedHeader" has a close button in a header that doesn't scroll. "criticalityHigh" has a warning stripe. "static"
   * and "top" have no handle, close button or stripe. Default: "fixedHeader" if there is a `title`, otherwise
   * "closable".
   */
  trayType: trayTypeOrPulldown(),
  /** If false, shoppers can still use the page behind the tray. */
  modal: bound.boolean(true),
  /** Removes the space around the content, so that a list reaches the edges of the tray. */
  list: bound.boolean(false),
  /** If true, the tray doesn't open when the shopper taps the `child`. */
  disabled: bound.boolean(false),
  /**
   * The height of the tray, as a fraction of the screen multiplied by 0.9. Example: 0.45 covers half of the screen,
   * because 0.5 × 0.9 is 0.45. Default: the tray is as high as its content.
   */
  screenFraction: bound.real(),
  /**
   * The node on the page. A tap anywhere on this node opens the tray. If the node contains a button, give the button an
   * `onTap`, so that it doesn't look disabled. The `onTap` never runs.
   */
  child: requiredOrNull(bound.node()),
  /** The content of the tray. If the app can't show it, the tray doesn't open. */
  content: requiredOrNull(bound.node()),
  /** A node in the header of a "fixedHeader" tray. This node replaces the title. */
  headerWidget: bound.node(),
  /** The action that runs when the tray closes. */
  onClose: action(),
  /** The action that runs when the tray opens. */
  onOpen: action(),
  /** Opens the tray when the shopper comes to the page, without a tap. */
  openOnLoad: bound.boolean(false),
  /** How long `openOnLoad` waits before it opens the tray. */
  openOnLoadDelay: bound.milliseconds(300),
  /** Darkens the page behind a modal tray. */
  dimmer: bound.boolean(true),
  /** The label of the close button or handle, for screen readers. */
  semanticClose: bound.text(),
  /**
   * If true, the back button of the phone doesn't close the tray, as long as the tray contains something that can be
   * tapped.
   */
  avoidCloseByNavigation: bound.boolean(false),
  styleOverrides: nested(TrayStyleOverrides)(),
});

export type TrayPanelProps = Omit<Props<typeof TrayDefinition, CodeProps>, 'child' | 'content' | 'headerWidget'>;

interface CodeProps {
  /** The header of a "fixedHeader" tray. This header replaces the title. */
  readonly header?: ReactNode;
  /**
   * The name of the tray for screen readers. Default: the title of the tray, or the text of the button that opened the
   * tray, or the content of the tray.
   */
  readonly label?: string | undefined;
  /**
   * The test id of the area that opens the tray. The label of the button in this area becomes the tray's name for
   * screen readers. Without a test id, the label of the focused button is used.
   */
  readonly openerTestId?: string | undefined;
  readonly children: ReactNode;
}

/** The panel of a tray, which slides up from the bottom of the screen. `useTray` opens it. */
export function TrayPanel(props: TrayPanelProps): ReactNode {
  const { trayType = 'pulldown', modal = true, title, testId } = props;
  const { close } = useNodeScope().layer;
  const style = useStyle(TrayStyle, props.styleOverrides ?? {});
  const content = useKeepOpenOnBack(props.avoidCloseByNavigation ?? false);
  const id = useId();
  const header = trayType === 'fixedHeader' && (props.header ?? (title && <Title>{title}</Title>));
  const [opener] = useState(() => readButtonLabel(findOpener(props.openerTestId)));
  // A tray without a header is named after the button that opened the tray. If no button opened the tray, screen
  // readers read the tray's content as its name.
  const label = props.label || (header ? undefined : opener);
  const hasNothingAboveContent = trayType === 'static' || trayType === 'top';
  return (
    <OverlayPanel
      side="bottom"
      modal={modal}
      dimmer={props.dimmer}
      label={label}
      labelledBy={label ? undefined : id}
      onDismiss={trayType === 'pulldown' ? close : undefined}
      className={`${css.tray} ${trayClass(props, style)}`}
      testId={testId}
    >
      <TrayTop
        trayType={trayType}
        style={style}
        header={header}
        headerId={header ? id : undefined}
        closeLabel={props.semanticClose ?? appText('dismiss')}
        testId={testId}
      />
      <div
        ref={content}
        id={header ? undefined : id}
        className={`${css.content} ${cssClass({
          paddingTop: hasNothingAboveContent ? style.contentPadding : undefined,
          '--padding': props.list ? 0 : style.contentPadding,
        })}`}
      >
        <HeightLimit value="none">{props.children}</HeightLimit>
      </div>
    </OverlayPanel>
  );
}

interface TrayTopProps {
  readonly trayType: NonNullable<TrayPanelProps['trayType']>;
  readonly style: TrayStyle;
  readonly header: ReactNode;
  /**
   * The id of the header element, which the tray uses as its label for screen readers (`aria-labelledby`). Undefined if
   * there is no header.
   */
  readonly headerId: string | undefined;
  /** The label of the close button or handle, for screen readers. */
  readonly closeLabel: string;
  readonly testId: string | undefined;
}

/**
 * The part of a tray above its content: a handle, a close button, a header with a close button, or a warning stripe.
 */
function TrayTop({ trayType, style, header, headerId, closeLabel, testId }: TrayTopProps): ReactNode {
  const { close } = useNodeScope().layer;
  const padding = style.contentPadding;
  const closeButton = (
    <IconButton
      icon={{ name: style.closeIcon }}
      variant={style.closeIconVariant}
      size="small"
      label={closeLabel}
      onTap={close}
      testId={partName(testId, 'close_button')}
    />
  );
  switch (trayType) {
    case 'pulldown':
      return <Handle style={style} padding={padding} label={closeLabel} onPress={close} />;
    case 'closable':
      return <div className={`${css.closing} ${cssClass({ padding, paddingBottom: 0 })}`}>{closeButton}</div>;
    case 'fixedHeader':
      return (
        <div className={`${css.header} ${cssClass({ padding: style.headerPadding })}`}>
          <div id={headerId} className={css.title}>
            {header}
          </div>
          {closeButton}
        </div>
      );
    case 'criticalityHigh':
      return (
        <div className={cssClass({ paddingInline: padding, paddingBottom: padding })}>
          <DecorativeWarningStripe />
        </div>
      );
    case 'static':
    case 'top':
      return null;
  }
}

/**
 * Returns the button that opened the tray. This button usually has the focus. If the shopper tapped a larger area, the
 * button inside the area has no focus, so it is found by the area's test id.
 */
function findOpener(testId: string | undefined): Element | null {
  const area = testId && document.querySelector(`[data-testid="${CSS.escape(testId)}"]`);
  return area ? area.querySelector('button') : document.activeElement;
}

/** Returns the name that screen readers announce for a button or link. Returns undefined for any other element. */
function readButtonLabel(element: Element | null): string | undefined {
  if (!element?.matches('button, a')) return undefined;
  const label = element.getAttribute('aria-label');
  if (label) return label;
  const labelIds = element.getAttribute('aria-labelledby')?.split(' ');
  const textElements = labelIds?.map((id) => document.getElementById(id)) ?? [element];
  return textElements
    .map((part) => part?.textContent)
    .join(' ')
    .trim();
}

function Title({ children }: { children: string }): ReactNode {
  return (
    <div className={css.longTitle}>
      <Text fontSize="qx-font-size-6" fontWeight="qx-font-weight-semibold" wrapWords={false}>
        {children}
      </Text>
    </div>
  );
}

function trayClass(props: TrayPanelProps, style: TrayStyle): string {
  const { modal = true, dimmer = true } = props;
  const height = requestedHeight(props, style.maxScreenFraction);
  const maxHeight = partOfScreenHeight(style.maxScreenFraction);
  return cssClass({
    height,
    maxHeight,
    // Content that fills the whole height leaves 7rem for the header of the tray.
    '--body-height': `calc(min(${height ?? '100cqh'}, ${maxHeight}) - 7rem)`,
    background: style.contentColor,
    borderStartStartRadius: style.topCornerRadius,
    borderStartEndRadius: style.topCornerRadius,
    // If the page behind the tray isn't dimmed, only a shadow separates the two.
    boxShadow: modal && dimmer ? undefined : 'qx-elevation-4',
    '--header-shadow': style.headerElevation,
  });
}

/** Returns the CSS height that the document sets for a tray. Without a height, the tray is as high as its content. */
function requestedHeight({ screenFraction = 0, styleOverrides }: TrayPanelProps, maxFraction: number) {
  if (styleOverrides?.height !== undefined) return `${styleOverrides.height}px`;
  if (screenFraction <= 0) return undefined;
  // Existing documents contain 0.45 for half of the screen, because they expect the app to divide the fraction by the
  // maximum height, which is usually 0.9.
  return partOfScreenHeight(Math.min(maxFraction, screenFraction / maxFraction));
}

/**
 * Returns a CSS length: this fraction of the height of the whole screen, but never so much that the tray covers the
 * message at the top. `--headroom` is the height of this message, and `100cqh` is the height of the screen below the
 * message.
 */
function partOfScreenHeight(fraction: number): string {
  return `min(100cqh, ${fraction} * (100cqh + var(--headroom, 0px)))`;
}

/**
 * Keeps the tray open when the shopper presses the back button. If the tray has no button, field or link, it closes, as
 * there would be no other way out.
 */
function useKeepOpenOnBack(isEnabled: boolean) {
  const content = useRef<HTMLDivElement>(null);
  const { layer } = useNodeScope();
  useEffect(() => {
    if (!isEnabled) return;
    return layer.addLeaveGuard(
      () => !content.current?.parentElement?.querySelector('button:enabled, input:enabled, a[href]'),
    );
  }, [isEnabled, layer]);
  return content;
}

/** The handle at the top of a tray. Shoppers pull it down or tap it to close the tray. */
function Handle({ style, padding, label, onPress }: HandleProps): ReactNode {
  const handleClass = cssClass({
    width: `${style.pulldownHandleWidthFactor * 100}%`,
    height: style.pulldownHandleHeight,
    background: style.pulldownHandleColor,
    borderRadius: style.pulldownHandleCornerRadius,
  });
  return (
    <div className={`${css.top} ${cssClass({ padding })}`}>
      <UnstyledButton
        className={`${css.handle} ${handleClass}`}
        label={label}
        onPress={onPress}
        data-side={findSideOfHandle(style.pulldownHandleAlignment)}
      />
    </div>
  );
}

interface HandleProps {
  readonly style: TrayStyle;
  readonly padding: SpaceToken;
  readonly label: string;
  readonly onPress: () => void;
}

function findSideOfHandle(alignment: string): string | undefined {
  return /left|right/i.exec(alignment)?.[0].toLowerCase();
}
