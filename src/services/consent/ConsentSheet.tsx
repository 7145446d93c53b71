import { type ReactNode, Suspense } from 'react';
import { LoadingDots } from '../../components/buttons/LoadingDots';
import { Text } from '../../components/text/Text';
import { cssClass } from '../../design/cssClass';
import { OverlayPanel } from '../../engine/overlays/OverlayPanel';
import css from './ConsentSheet.module.css';

interface SheetProps {
  /** What it asks. While that is on its way, the sheet shows that something comes. */
  readonly content: ReactNode;
  /** Without it only the buttons close the sheet. */
  readonly onDismiss: (() => void) | undefined;
}

/** Asks the shopper about the use of data. */
export function ConsentSheet({ content, onDismiss }: SheetProps): ReactNode {
  return (
    <OverlayPanel
      modal
      side="bottom"
      labelledBy={titleId}
      onDismiss={onDismiss}
      className={`${css.sheet} ${cssClass({ background: 'qx-custom-component-surface' })}`}
    >
      <Suspense fallback={<LoadingDots className={css.coming} size="large" scheme="onLight" />}>{content}</Suspense>
    </OverlayPanel>
  );
}

const titleId = 'consent_title';

interface Props {
  readonly title: string;
  readonly text: string;
  readonly buttons: ReactNode;
  readonly children?: ReactNode;
}

export function ConsentQuestion({ title, text, buttons, children }: Props): ReactNode {
  return (
    <>
      <div className={css.content}>
        <div id={titleId}>
          <Text fontFamily="qx-font-family-heading" fontSize="qx-font-size-6">
            {title}
          </Text>
        </div>
        <Text>{text}</Text>
        {children}
      </div>
      <div className={css.buttons}>{buttons}</div>
    </>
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
