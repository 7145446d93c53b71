import type { ComponentProps, ReactNode } from 'react';
import { useNodeScope } from '../../engine/nodes/component';
import { ListItem } from '../cards/ListItem';

interface TrayOptionProps extends Omit<ComponentProps<typeof ListItem>, 'onPressed'> {
  readonly onChoose: () => void;
}

/** An option in a tray. A tap selects it and closes the tray. */
export function TrayOption({ onChoose, ...item }: TrayOptionProps): ReactNode {
  const { close } = useNodeScope().layer;
  const choose = () => {
    onChoose();
    close();
  };
  return <ListItem {...item} onPressed={choose} />;
}
