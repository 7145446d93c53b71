import { type ReactNode, useSyncExternalStore } from 'react';
import { TrayPanel, trayType } from '../../components/overlays/TrayPanel';
import { findSpaceTokenNearPixels } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { knownNameOf } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { createScopeForLayer, type NodeScope, NodeScopeContext, type ShownPage } from '../../engine/nodes/nodeScope';
import { loadVisibleThenUnseenComponents } from '../../engine/pages/loadComponents';
import { boolean, isMap, real, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { hashValue, parseJsonOrThrow } from '../../records/values';

/** The properties of a "bottomSheet", without the nodes in it. */
const SheetAlert = record('BottomSheetAlert', {
  modal: boolean(true),
  dimmer: boolean(true),
  list: boolean(false),
  type: knownNameOf(trayType)('pulldown'),
  semanticClose: text(),
  avoidCloseByNavigation: boolean(false),
  onOpen: action(),
  onClose: action(),
  screenFraction: real(),
  height: real(),
  contentPadding: real(),
  headerPadding: real(),
});

/** Shows the alert from a response: {"type": "bottomSheet", "data": {...}}. Other types show nothing. */
export async function openAlertIfBottomSheet(alertJson: string, scope: NodeScope): Promise<void> {
  const document: unknown = parseJsonOrThrow(alertJson);
  if (!isMap(document) || document.type !== 'bottomSheet' || !isMap(document.data)) return;
  const { content, headerWidget = [] } = document.data;
  if (!isMap(content)) return;
  await loadVisibleThenUnseenComponents(scope, document);
  const sheet = SheetAlert.read(document.data, (error) => scope.report({ type: 'bottomSheet', error }));
  // The id depends on the content, so that the same alert doesn't open twice at the same time.
  openSheet(`alert ${hashValue(alertJson)}`, sheet, [content, headerWidget].flat(), scope);
}

/** Opens a sheet with these nodes over the page, unless a sheet with the same id is open. */
function openSheet(
  id: string,
  { modal, onOpen, onClose, ...sheet }: RecordOf<typeof SheetAlert>,
  nodeDocuments: readonly unknown[],
  scope: NodeScope,
): void {
  let nodes: ReturnType<NodeScope['createContentUpdatedWithPage']> | undefined;
  scope.showOverlay({
    id,
    modal,
    onOpen: () => onOpen && scope.run(onOpen, {}),
    view(layer) {
      nodes = scope.createContentUpdatedWithPage(nodeDocuments);
      return (
        <NodeScopeContext value={createScopeForLayer(scope, layer)}>
          <AlertSheet {...sheet} modal={modal} nodes={nodes.content} />
        </NodeScopeContext>
      );
    },
    onClose() {
      nodes?.end();
      if (onClose) scope.run(onClose, {});
    },
  });
}

interface Props extends Omit<RecordOf<typeof SheetAlert>, 'onOpen' | 'onClose'> {
  readonly nodes: ShownPage['content'];
}

/** Draws an alert as a tray. Its nodes can change while it is open. */
function AlertSheet({ nodes, type, height, contentPadding, headerPadding, ...sheet }: Props): ReactNode {
  // The app stores the sheet's nodes like the body of a page, so that responses can change them. `openAlertIfBottomSheet` puts
  // the content first, and then the header, if there is one.
  const [content, header] = useSyncExternalStore(nodes.subscribe, nodes.current).page?.body ?? [];
  return (
    <TrayPanel
      {...sheet}
      trayType={type}
      header={header && <NodeView node={header} />}
      styleOverrides={{
        height,
        contentPadding: contentPadding === undefined ? undefined : findSpaceTokenNearPixels(contentPadding),
        headerPadding: headerPadding === undefined ? undefined : findSpaceTokenNearPixels(headerPadding),
      }}
    >
      {content && <NodeView node={content} />}
    </TrayPanel>
  );
}
