import { useId } from 'react';
import { Pressable } from '../../components/buttons/Pressable';
import { Icon } from '../../components/pictures/Icon';
import { look } from '../../design/look';
import { TrayStyle } from '../../design/styles/overlays';
import { useStyle } from '../../design/ThemeScope';
import { spaceFor } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { plain } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { node } from '../../engine/nodes/node';
import { type NodeScope, NodeScopeContext } from '../../engine/nodes/scope';
import { isMap, oneOf, real, required, text, truth } from '../../records/kinds';
import { type Of, record } from '../../records/record';
import type { Navigation } from '../navigation/navigation';
import css from './alertSheet.module.css';
import { Modal } from './Modal';

const types = oneOf(['static', 'closable', 'pulldown', 'top', 'criticalityHigh', 'fixedHeader']);

const SheetAlert = record('BottomSheetAlert', {
  content: required(node()),
  modal: truth(true),
  dimmer: truth(true),
  list: truth(false),
  type: plain(types)('pulldown'),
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
type SheetAlert = Of<typeof SheetAlert>;

/** Shows an alert document of a page: {"type": "bottomSheet", "data": {...}}. Other types show nothing. */
export function showAlert(alert: string, scope: NodeScope, navigation: Navigation, closeText: string): void {
  const document: unknown = JSON.parse(alert);
  if (!isMap(document) || document.type !== 'bottomSheet') return;
  const sheet = SheetAlert.read(document.data);
  const { onOpen, onClose, avoidCloseByNavigation: stays } = sheet;
  if (onOpen) scope.run(onOpen, {});
  const close = navigation.cover({
    stays,
    onClose: () => onClose && scope.run(onClose, {}),
    view: (
      <NodeScopeContext value={scope}>
        <AlertSheet {...sheet} semanticClose={sheet.semanticClose ?? closeText} close={() => close()} />
      </NodeScopeContext>
    ),
  });
}

function AlertSheet({ close, ...sheet }: SheetAlert & { close(): void }) {
  const { type, content, headerWidget, screenFraction, semanticClose } = sheet;
  const style = useStyle(TrayStyle);
  const id = useId();
  const hasButton = type === 'closable' || type === 'fixedHeader';
  const padding = spaceFor(sheet.contentPadding ?? -1) ?? style.contentPadding;
  const box = look({
    background: style.contentColor,
    borderStartStartRadius: style.topCornerRadius,
    borderStartEndRadius: style.topCornerRadius,
    height: sheet.height,
    maxHeight: `${Math.min(1, screenFraction ?? 1) * 90}%`,
  });
  const handle = look({
    width: `${style.pulldownHandleWidthFactor * 100}%`,
    height: style.pulldownHandleHeight,
    background: style.pulldownHandleColor,
    borderRadius: style.pulldownHandleCornerRadius,
    marginTop: padding,
  });
  return (
    <Modal
      atBottom
      className={`${css.sheet} ${box}`}
      dimmer={sheet.dimmer}
      labelledBy={id}
      onCancel={type === 'pulldown' ? close : undefined}
    >
      {type === 'pulldown' && <div className={`${css.handle} ${handle}`} />}
      {hasButton && (
        <div className={`${css.head} ${look({ padding: spaceFor(sheet.headerPadding ?? -1) ?? style.headerPadding })}`}>
          <div className={css.header}>{headerWidget && <NodeView node={headerWidget} />}</div>
          <Pressable onPress={close} label={semanticClose} testId="sheet_close_button">
            <Icon name={style.closeIcon} size="medium" />
          </Pressable>
        </div>
      )}
      <div id={id} className={`${css.content} ${look({ padding: sheet.list ? undefined : padding })}`}>
        <NodeView node={content} />
      </div>
    </Modal>
  );
}
