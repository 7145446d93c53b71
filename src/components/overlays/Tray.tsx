import { type ReactNode, useEffect, useId, useRef } from 'react';
import { look } from '../../design/look';
import { TrayStyle } from '../../design/styles/overlays';
import { useStyle } from '../../design/ThemeScope';
import type { SpaceToken } from '../../design/tokens';
import { useNodeScope } from '../../engine/nodes/component';
import { partName } from '../../engine/nodes/partName';
import { Panel } from '../../engine/overlays/Panel';
import { IconButton } from '../buttons/IconButton';
import { FixedHeight } from '../text/Text';
import { CriticalStripe } from './CriticalStripe';
import type { trayType } from './definitions';
import css from './Tray.module.css';

/** The names are those of the "tray" component in page documents. */
export interface TrayProps {
  /** "pulldown" when not given. */
  readonly trayType?: (typeof trayType.names)[number] | undefined;
  /** False: the page stays within reach. */
  readonly modal?: boolean | undefined;
  /** Darkens the page behind a modal tray; true when not given. */
  readonly dimmer?: boolean | undefined;
  /** The content is a list from edge to edge. */
  readonly list?: boolean | undefined;
  /** What stands in the head of a "fixedHeader" tray. */
  readonly header?: ReactNode;
  /** What screen readers call the close button. */
  readonly semanticClose?: string | undefined;
  /** The shopper's way back leaves it open, unless nothing in it can be pressed. */
  readonly avoidCloseByNavigation?: boolean | undefined;
  /** How much of the screen it takes, from 0 to 1; as much as its content needs when not given. */
  readonly screenFraction?: number | undefined;
  readonly styleOverrides?:
    | {
        readonly height?: number | undefined;
        readonly contentPadding?: SpaceToken | undefined;
        readonly headerPadding?: SpaceToken | undefined;
      }
    | undefined;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** What slides up from the bottom of the screen. `useTray` opens it. */
export function Tray(props: TrayProps): ReactNode {
  const { trayType = 'pulldown', modal = true, header, styleOverrides: own = {}, testId } = props;
  const { close } = useNodeScope().ground;
  const style = useStyle(TrayStyle);
  const padding = own.contentPadding ?? style.contentPadding;
  const content = useGuard(props.avoidCloseByNavigation ?? false);
  const id = useId();
  const isPulled = trayType === 'pulldown';
  const closeButton = (trayType === 'closable' || trayType === 'fixedHeader') && (
    <IconButton
      icon={{ name: style.closeIcon }}
      variant={style.closeIconVariant}
      size="small"
      label={props.semanticClose}
      onTap={close}
      testId={partName(testId, 'close_button')}
    />
  );
  return (
    <Panel
      side="bottom"
      modal={modal}
      dimmer={props.dimmer}
      labelledBy={id}
      onDismiss={isPulled ? close : undefined}
      className={`${css.tray} ${looksOf(props, style)}`}
      testId={testId}
    >
      {isPulled && <Handle style={style} padding={padding} />}
      {trayType === 'criticalityHigh' && (
        <div className={look({ paddingInline: padding, paddingBottom: padding })}>
          <CriticalStripe />
        </div>
      )}
      {trayType === 'fixedHeader' && (
        <div className={`${css.header} ${look({ padding: own.headerPadding ?? style.headerPadding })}`}>
          <div id={header ? id : undefined} className={css.title}>
            {header}
          </div>
          {closeButton}
        </div>
      )}
      {trayType === 'closable' && (
        <div className={`${css.closing} ${look({ padding, paddingBottom: 0 })}`}>{closeButton}</div>
      )}
      <div
        ref={content}
        id={header && trayType === 'fixedHeader' ? undefined : id}
        className={`${css.content} ${look({
          paddingTop: trayType === 'static' || trayType === 'top' ? padding : undefined,
          '--padding': props.list ? 0 : padding,
        })}`}
      >
        <FixedHeight value={false}>{props.children}</FixedHeight>
      </div>
    </Panel>
  );
}

function looksOf(props: TrayProps, style: TrayStyle): string {
  const { modal = true, dimmer = true, screenFraction = 0, styleOverrides } = props;
  const most = style.maxScreenFraction;
  const asked = screenFraction > 0 ? `${Math.min(most, screenFraction / most) * 100}%` : undefined;
  return look({
    height: styleOverrides?.height ?? asked,
    maxHeight: `${most * 100}%`,
    background: style.contentColor,
    borderStartStartRadius: style.topCornerRadius,
    borderStartEndRadius: style.topCornerRadius,
    // Nothing else tells it from a page that keeps its colours.
    boxShadow: modal && dimmer ? undefined : 'qx-elevation-4',
    '--header-shadow': style.headerElevation,
  });
}

/** Keeps the tray open when the shopper goes back, as long as there is another way out. */
function useGuard(isKept: boolean) {
  const content = useRef<HTMLDivElement>(null);
  const { ground } = useNodeScope();
  useEffect(() => {
    if (!isKept) return;
    return ground.guard(() => !content.current?.parentElement?.querySelector('button:enabled, input:enabled, a[href]'));
  }, [isKept, ground]);
  return content;
}

function Handle({ style, padding }: { style: TrayStyle; padding: SpaceToken }): ReactNode {
  const handle = look({
    width: `${style.pulldownHandleWidthFactor * 100}%`,
    height: style.pulldownHandleHeight,
    background: style.pulldownHandleColor,
    borderRadius: style.pulldownHandleCornerRadius,
  });
  return (
    <div className={`${css.top} ${look({ padding })}`}>
      <div className={`${css.handle} ${handle}`} data-side={sideOf(style.pulldownHandleAlignment)} />
    </div>
  );
}

function sideOf(alignment: string): string | undefined {
  return /left|right/i.exec(alignment)?.[0].toLowerCase();
}
