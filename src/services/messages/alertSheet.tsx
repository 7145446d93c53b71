import { trayType } from '../../components/overlays/definitions';
import { Tray } from '../../components/overlays/Tray';
import { spaceFor } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { plain } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { node } from '../../engine/nodes/node';
import { type NodeScope, NodeScopeContext } from '../../engine/nodes/scope';
import { isMap, real, required, text, truth } from '../../records/kinds';
import { record } from '../../records/record';

const SheetAlert = record('BottomSheetAlert', {
  content: required(node()),
  modal: truth(true),
  dimmer: truth(true),
  list: truth(false),
  type: plain(trayType)('pulldown'),
  semanticClose: text(),
  avoidCloseByNavigation: truth(false),
  headerWidget: node(),
  onOpen: action(),
  onClose: action(),
  screenFraction: real(),
  height: real(),
  contentPadding: real(),
  headerPadding: real(),
});

/** Shows an alert document of a page: {"type": "bottomSheet", "data": {...}}. Other types show nothing. */
export function showAlert(alert: string, scope: NodeScope, closeText: string): void {
  const document: unknown = JSON.parse(alert);
  if (!isMap(document) || document.type !== 'bottomSheet') return;
  const { type, content, headerWidget, onOpen, onClose, ...sheet } = SheetAlert.read(document.data);
  scope.cover({
    modal: sheet.modal,
    onOpen: () => onOpen && scope.run(onOpen, {}),
    onClose: () => onClose && scope.run(onClose, {}),
    view: (ground) => (
      <NodeScopeContext value={{ ...scope, ground }}>
        <Tray
          {...sheet}
          trayType={type}
          header={headerWidget && <NodeView node={headerWidget} />}
          semanticClose={sheet.semanticClose ?? closeText}
          styleOverrides={{
            height: sheet.height,
            contentPadding: spaceFor(sheet.contentPadding ?? -1),
            headerPadding: spaceFor(sheet.headerPadding ?? -1),
          }}
        >
          <NodeView node={content} />
        </Tray>
      </NodeScopeContext>
    ),
  });
}
