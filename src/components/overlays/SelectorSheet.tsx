import type { ReactNode } from 'react';
import { useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { isInvalidNodePlaceholder, type NodeDefinition } from '../../engine/nodes/node';
import type { Layer } from '../../engine/overlays/layer';
import css from './SelectorSheet.module.css';
import { SinglePressArea } from './SinglePressArea';

interface Props {
  readonly header?: NodeDefinition | undefined;
  readonly items: readonly NodeDefinition[];
  /** True: the tray closes after a choice. */
  readonly willPopAfterSelect: boolean;
  /** Gets the item's place, from 0, and the tray in which it was chosen. */
  readonly onSelect?: ((index: number, layer: Layer) => void) | undefined;
}

/** What a tray shows from which one of several things is chosen, such as the delivery point in a top bar. */
export function SelectorSheet({ header, items, willPopAfterSelect, onSelect }: Props): ReactNode {
  const { layer } = useNodeScope();
  return (
    <div className={css.sheet}>
      {header && <NodeView node={header} />}
      {items.map(
        (item, index) =>
          !isInvalidNodePlaceholder(item) && (
            <SinglePressArea
              // biome-ignore lint/suspicious/noArrayIndexKey: the place is what is chosen
              key={index}
              onPress={() => {
                onSelect?.(index, layer);
                if (willPopAfterSelect) layer.close();
              }}
            >
              <NodeView node={item} />
            </SinglePressArea>
          ),
      )}
    </div>
  );
}
