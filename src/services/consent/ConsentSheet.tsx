import { type ReactNode, Suspense } from 'react';
import { LoadingDots } from '../../components/buttons/LoadingDots';
import { Text } from '../../components/text/Text';
import { cssClass } from '../../design/cssClass';
import { OverlayPanel } from '../../engine/overlays/OverlayPanel';
import css from './ConsentSheet.module.css';

interface SheetProps {
  /** The content of the sheet. While it loads, the sheet shows an animation. */
  readonly content: ReactNode;
  /** Called when the shopper closes the sheet without an answer. If undefined, only the buttons close the sheet. */
  readonly onDismiss: (() => void) | undefined;
}

/** A sheet with a question about the use of the shopper's data. */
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

/** The content of a consent sheet: a title, a text, further content such as switches, and the buttons at the bottom. */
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

/** A row with a switch, its label and a description. */
export function SwitchRow({ label, text, children }: Pick<Props, 'text' | 'children'> & { label: string }): ReactNode {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is in `children`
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
