import type { ReactNode } from 'react';
import { useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { isInvalidNodePlaceholder, type NodeDefinition } from '../../engine/nodes/node';
import type { Layer } from '../../engine/overlays/layer';
import { PressAreaIgnoringInnerButtons } from './PressAreaIgnoringInnerButtons';
import css from './SelectorSheet.module.css';

interface Props {
  readonly header?: NodeDefinition | undefined;
  readonly items: readonly NodeDefinition[];
  /** Whether selecting an item closes the tray. */
  readonly willPopAfterSelect: boolean;
  /** Called with the index of the selected item, and with the tray. */
  readonly onSelect?: ((index: number, layer: Layer) => void) | undefined;
}

/** The content of a tray in which shoppers select an item from a list, such as a delivery address. */
export function SelectorSheet({ header, items, willPopAfterSelect, onSelect }: Props): ReactNode {
  const { layer } = useNodeScope();
  return (
    <div className={css.sheet}>
      {header && <NodeView node={header} />}
      {items.map(
        (item, index) =>
          !isInvalidNodePlaceholder(item) && (
            <PressAreaIgnoringInnerButtons
              // biome-ignore lint/suspicious/noArrayIndexKey: an item is selected by its index
              key={index}
              onPress={() => {
                onSelect?.(index, layer);
                if (willPopAfterSelect) layer.close();
              }}
            >
              <NodeView node={item} />
            </PressAreaIgnoringInnerButtons>
          ),
      )}
    </div>
  );
}
