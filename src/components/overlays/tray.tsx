import { type ReactNode, use, useEffect, useRef } from 'react';
import { action } from '../../engine/actions/records';
import { component, useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { node } from '../../engine/nodes/node';
import { useDrawableNodeOrReportError } from '../../engine/nodes/useDrawableNodes';
import { boolean, milliseconds, real, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import { ProvidersContext } from '../text/providedValues';
import { useRunWhenReachable } from '../useRunWhenReachable';
import { PressAreaIgnoringInnerButtons } from './PressAreaIgnoringInnerButtons';
import { TrayDefinition } from './TrayPanel';
import { useTray } from './useTray';

const TrayLegacyProperties = record('TrayLegacyProperties', {
  title: text(),
  modal: boolean(),
  list: boolean(),
  disabled: boolean(false),
  height: real(),
  screenFraction: real(),
  child: required(node()),
  content: required(node()),
  openOnLoad: boolean(false),
  openOnLoadDelay: milliseconds(300),
  semanticTitle: text(),
  semanticClose: text(),
  showCloseButton: boolean(true),
  avoidCloseByNavigation: boolean(false),
  avoidBottomSheetResize: boolean(false),
  includeAppBarHeight: boolean(false),
  onClose: action(),
});

/** A tray in a page document. `child` is part of the page. A tap on `child` opens the tray, which shows `content`. */
export const tray = component(
  TrayDefinition,
  ({ key, child, content, headerWidget, disabled, onOpen, onClose, ...properties }, self) => {
    const storeInputInProduct = useCopyInputToProduct();
    const tray = useTray(self, {
      ...properties,
      header: headerWidget && <NodeView node={headerWidget} />,
      nodes: [headerWidget, content],
      onOpen,
      onClose() {
        onClose?.();
        storeInputInProduct();
      },
      openerTestId: self.root['data-testid'],
      testId: self.partName('content'),
    });
    const drawableContent = useDrawableNodeOrReportError(content);
    const open = drawableContent && tray.open;
    const { layer } = tray;
    useEffect(() => {
      if (!drawableContent) layer?.close();
    }, [drawableContent, layer]);
    return (
      <>
        <PressAreaIgnoringInnerButtons
          onPress={disabled ? undefined : open}
          testId={self.root['data-testid']}
          buttonTestId={self.partName('gesture_detector')}
        >
          <NodeView node={child} />
        </PressAreaIgnoringInnerButtons>
        {/* If the key of the tray changes, the tray opens by itself again. */}
        {properties.openOnLoad && (
          <OpenWhenReached key={self.root['data-testid']} open={open} delayMs={properties.openOnLoadDelay} />
        )}
        {tray.draw(<NodeView node={drawableContent} />)}
      </>
    );
  },
  {
    older: {
      record: TrayLegacyProperties,
      rules: {
        trayType: {
          valueByKey: [
            ['title', 'fixedHeader'],
            ['avoidCloseByNavigation', 'criticalityHigh'],
            ['avoidBottomSheetResize', 'closable'],
            ['showCloseButton', 'closable'],
          ],
          else: 'static',
        },
        'styleOverrides.height': { from: 'height' },
      },
      style: 'if absent',
    },
    padding: 'no',
  },
);

/**
 * Returns a function that copies the values entered in the tray to the product that contains the tray. If a quantity is
 * among these values, nothing is copied, because products manage their quantities themselves.
 */
function useCopyInputToProduct(): () => void {
  const { productProvider } = use(ProvidersContext);
  const { inputValues } = useNodeScope();
  return () => {
    if (inputValues.getActionValueOrElseInputValue('quantity') === undefined)
      productProvider?.mergeValues?.(inputValues.toRecordWithoutSecrets());
  };
}

interface OpenWhenReachedProps {
  readonly open: (() => void) | undefined;
  readonly delayMs: number;
}

/**
 * Opens the tray after a delay. The delay begins when shoppers can reach this part of the page: its tab is selected,
 * and no overlay covers the page.
 */
function OpenWhenReached({ open, delayMs }: OpenWhenReachedProps): ReactNode {
  const marker = useRef<HTMLTemplateElement>(null);
  useRunWhenReachable(marker, delayMs, () => open?.());
  return <template ref={marker} />;
}
