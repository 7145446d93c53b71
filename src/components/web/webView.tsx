import { type ReactNode, type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { WebViewStyle } from '../../design/styles/media';
import { useStyle } from '../../design/ThemeScope';
import { ActionDefinition } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import type { Resolved, Trigger } from '../../engine/nodes/resolveProperties';
import { appText } from '../../platform/texts/appText';
import { WebPage } from '../../platform/webPage';
import { isMap } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { LoadingDots } from '../buttons/LoadingDots';
import safe from '../layout/safeArea.module.css';
import { BottomBar } from '../navigation/bottomBarFlex';
import { Text } from '../text/Text';
import { useReportDocumentError } from '../useReportDocumentError';
import { WebViewDefinition } from './definitions';
import { runScriptChainWithResultActions } from './runScriptChain';
import { isAllowedOrigin, listHostsAllowedInWebView, resolveHttpUrl, startsWithDeepLink } from './urlRules';
import css from './webView.module.css';

/** Shows a web page inside a page of the app. */
export const webView = component(WebViewDefinition, (view, self) => {
  const { url, onNotAllowedWidget } = view;
  const pageUrl = resolveHttpUrl(url);
  const allowedHosts = listHostsAllowedInWebView(view);
  useReportDocumentError(
    self,
    pageUrl ? describeUnsupportedSettings(view, pageUrl) : 'The "url" is not the URL of a web page.',
  );
  if (!pageUrl || !allowedHosts.includes(pageUrl.hostname)) {
    return onNotAllowedWidget ? <NodeView node={onNotAllowedWidget} /> : null;
  }
  return <Page key={url} view={view} self={self} pageUrl={pageUrl} allowedHosts={allowedHosts} />;
});

type View = Resolved<RecordOf<typeof WebViewDefinition>>;

interface PageProps {
  readonly view: View;
  readonly self: Self;
  readonly pageUrl: URL;
  /** The hosts whose pages the frame may show. */
  readonly allowedHosts: readonly string[];
}

function Page({ view, self, pageUrl, allowedHosts }: PageProps): ReactNode {
  const frame = useRef<HTMLIFrameElement>(null);
  const { state, goBack, reload } = useWebPage(frame, { view, self, pageUrl, allowedHosts });
  return (
    <div {...self.root} className={css.view} aria-busy={state === 'loading'}>
      <div className={css.page}>
        <iframe ref={frame} title={pageUrl.hostname} />
        {state === 'loading' && <LoadingDots className={`${css.cover} ${css.loading}`} />}
        {state === 'refused' && (
          <div className={css.cover} role="alert">
            {view.onNotAllowedWidget ? (
              <NodeView node={view.onNotAllowedWidget} />
            ) : (
              <Text>{appText('refusedPage') ?? 'This page can’t be shown here.'}</Text>
            )}
          </div>
        )}
      </div>
      {pageUrl.origin !== location.origin && (
        <a className={css.externalLink} href={pageUrl.href} target="_blank" rel="noopener">
          <Text fontSize="qx-font-size-2" color="qx-color-interface-label-secondary" decorations={['underline']}>
            {appText('pageOutside') ?? 'Not working here? Open in the browser'}
          </Text>
        </a>
      )}
      {view.allowNavigationControls && <Controls view={view} self={self} onBack={goBack} onReload={reload} />}
    </div>
  );
}

/**
 * Loads the web page into the frame. Runs the document's actions when the web page sends a message, or reaches the
 * `successUrl` or `errorUrl`.
 */
function useWebPage(frame: RefObject<HTMLIFrameElement | null>, { view, self, pageUrl, allowedHosts }: PageProps) {
  const scope = useNodeScope();
  const page = useRef<WebPage>(undefined);
  const script = usePageScript(page, view.jsVanillaEvaluator);
  const [state, setState] = useState<'loading' | 'shown' | 'refused'>('loading');

  /**
   * Stores the values, so that the page sends them with its next requests, and runs the action if the document has one.
   */
  const runWithValues = (values: Readonly<Record<string, string>>, action: Trigger | undefined) => {
    scope.inputValues.addFromAction(values);
    action?.();
  };

  /**
   * If the URL begins with one of the document's deep links, opens the page of the app to which the URL leads, and
   * returns true. Otherwise returns false.
   */
  const openDeepLink = useEffectEvent((url: string) => {
    if (!startsWithDeepLink(url, view.allowedDeepLinks)) return false;
    const link = { type: 'navigation', url, parameters: { deeplink: 'true' } };
    scope.run(ActionDefinition.read(link), { contextId: self.context?.id });
    return true;
  });

  const handleLoad = useEffectEvent(async (loadedUrl: string | undefined) => {
    setState('shown');
    // Links are checked before they open, but redirects only after the new page has loaded.
    const isRedirected = loadedUrl !== undefined && loadedUrl !== pageUrl.href;
    if (isRedirected && (openDeepLink(loadedUrl) || !isAllowedHost(loadedUrl, allowedHosts)))
      return page.current?.loadInitialUrl();
    await script.start();
    if (loadedUrl === undefined) return;
    if (loadedUrl === resolveHttpUrl(view.errorUrl)?.href) runWithValues({ success: 'false' }, view.errorAction);
    if (loadedUrl === resolveHttpUrl(view.successUrl)?.href) runWithValues({ success: 'true' }, view.successAction);
  });

  const handleMessage = useEffectEvent((data: unknown, origin: string) => {
    if (!isMap(data) || !isAllowedHost(origin, allowedHosts)) return;
    const { channel, message, handler } = data;
    for (const { name, allowedOriginRules, onMessageReceived } of view.javascriptChannels) {
      const isReceiver = name === channel && isAllowedOrigin(origin, allowedOriginRules);
      if (isReceiver && typeof message === 'string') runWithValues({ [name]: message }, onMessageReceived);
    }
    for (const { handlerName, onCalled } of view.javascriptHandlers) if (handlerName === handler) onCalled();
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: the component is mounted again for another URL
  useEffect(() => {
    if (!frame.current) return;
    page.current = new WebPage(frame.current, {
      url: pageUrl,
      allowedHosts,
      mayNavigateTo: (url) => !openDeepLink(url) && isAllowedHost(url, allowedHosts),
      onLoad: (url) => void handleLoad(url),
      onOffline: () => setState('loading'),
      onMessage: (data, origin) => handleMessage(data, origin),
      onRefused: () => setState('refused'),
    });
  }, []);

  return {
    state,
    goBack() {
      if (view.runOnBack) script.reset();
      page.current?.goBack();
    },
    reload() {
      if (view.runOnReload) script.reset();
      page.current?.reload();
    },
  };
}

/**
 * Runs the document's script once, on the first web page that loads in the frame. After a call of `reset`, the script
 * runs once more, on the next page that loads.
 */
function usePageScript(page: RefObject<WebPage | undefined>, script: View['jsVanillaEvaluator']) {
  const run = useRef<AbortController>(undefined);
  useEffect(() => () => run.current?.abort(), []);
  return {
    /** Starts the script, unless it has already started. */
    async start() {
      if (!script || run.current) return;
      run.current = new AbortController();
      await runScriptChainWithResultActions(
        script,
        (code) => page.current?.evaluateInSandboxedCopy(code),
        run.current.signal,
      );
    },
    reset() {
      run.current?.abort();
      run.current = undefined;
    },
  };
}

function isAllowedHost(url: string, allowedHosts: readonly string[]): boolean {
  return allowedHosts.includes(resolveHttpUrl(url)?.hostname ?? '');
}

interface ControlsProps extends Pick<PageProps, 'view' | 'self'> {
  readonly onBack: () => void;
  readonly onReload: () => void;
}

function Controls({ view, self, onBack, onReload }: ControlsProps): ReactNode {
  const { layer } = useNodeScope();
  const style = useStyle(WebViewStyle);
  // Without a `label`, screen readers read the name of the icon.
  const renderButton = (name: string, icon: typeof style.navigationBackIcon, onTap: () => void, label?: string) => (
    <IconButton
      icon={{ name: icon.iconName, family: icon.fontFamily }}
      variant="inherit"
      onTap={onTap}
      label={label}
      testId={self.partName(name)}
    />
  );
  const bar = (
    <BottomBar>
      <div className={`${css.buttons} ${cssClass({ paddingInline: style.navigationHorizontalSpacing })}`}>
        {renderButton('go_back_button', style.navigationBackIcon, onBack)}
        {renderButton('reload_button', style.navigationReloadIcon, onReload, appText('refresh'))}
        {renderButton('close_button', style.navigationCloseIcon, layer.close, appText('dismiss'))}
      </div>
    </BottomBar>
  );
  if (!view.safeBottom) return bar;
  return (
    <div
      className={`${safe.bottom} ${cssClass({ background: 'qx-color-neutral-10' })}`}
      data-testid={self.partName('bottom_safe_area')}
    >
      {bar}
    </div>
  );
}

/** Returns an error message if settings have no effect because the web page has another origin than the app. */
function describeUnsupportedSettings(view: View, pageUrl: URL): string | undefined {
  const hasAppOrigin = (url: string | undefined) => !url || resolveHttpUrl(url)?.origin === location.origin;
  const unsupported: string[] = (['errorUrl', 'successUrl'] as const).filter((key) => !hasAppOrigin(view[key]));
  if (!hasAppOrigin(pageUrl.href)) {
    // A script without `loop` runs only on the first page. That page has another origin than the app, so the app can't
    // run scripts there. A script with `loop` is tried again on each page, until a page has the app's origin.
    if (view.jsVanillaEvaluator && !view.jsVanillaEvaluator.loop) unsupported.push('jsVanillaEvaluator');
    if (view.allowedDeepLinks.length > 0) unsupported.push('allowedDeepLinks');
  }
  if (unsupported.length === 0) return undefined;
  return `The web page has another origin than the app, so the app can't see when to run ${unsupported.join(', ')}. Let the page send a message on a channel.`;
}
