import { type ReactNode, useId } from 'react';
import { Text } from '../../components/text/Text';
import { look } from '../../design/look';
import { Panel } from '../../engine/overlays/Panel';
import css from './ConsentSheet.module.css';

interface Props {
  readonly title: string;
  readonly text: string;
  /** Without it only the buttons close the sheet. */
  readonly onDismiss?: () => void;
  readonly buttons: ReactNode;
  readonly children?: ReactNode;
}

/** Asks the shopper about the use of data. */
export function ConsentSheet({ title, text, onDismiss, buttons, children }: Props): ReactNode {
  const id = useId();
  return (
    <Panel
      modal
      side="bottom"
      labelledBy={id}
      onDismiss={onDismiss}
      className={`${css.sheet} ${look({ background: 'qx-custom-component-surface' })}`}
    >
      <div className={css.content}>
        <div id={id}>
          <Text fontFamily="qx-font-family-heading" fontSize="qx-font-size-6">
            {title}
          </Text>
        </div>
        <Text>{text}</Text>
        {children}
      </div>
      <div className={css.buttons}>{buttons}</div>
    </Panel>
  );
}

/** What can be switched, with a line below that says what it is. */
export function SwitchRow({ label, text, children }: Pick<Props, 'text' | 'children'> & { label: string }): ReactNode {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is the child
    <label className={css.row}>
      <span className={css.words}>
        <Text fontWeight="qx-font-weight-semibold">{label}</Text>
        {text !== '' && (
          <Text fontSize="qx-font-size-2" color="qx-color-interface-label-secondary">
            {text}
          </Text>
        )}
      </span>
      {children}
    </label>
  );
}
