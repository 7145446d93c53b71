import { type ComponentProps, type ReactNode, useId } from 'react';
import { cssClass } from '../../design/cssClass';
import type { SpaceToken } from '../../design/tokens';
import { partName } from '../../engine/nodes/partName';
import { Icon, type IconProps } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './inputs.module.css';

interface ErrorLineProps {
  readonly id: string;
  readonly icon: IconProps;
  readonly gap: SpaceToken | number;
  /** Above the line. */
  readonly padding: SpaceToken | number;
  readonly letters: ComponentProps<typeof Text>;
  readonly testId?: string | undefined;
  readonly children: string | undefined;
}

/** What is wrong with a choice, below its label. It is always there, so that it is read out when a text comes in. */
export function ErrorLine({ id, icon, gap, padding, letters, testId, children }: ErrorLineProps): ReactNode {
  return (
    <span id={id} aria-live="polite">
      {children && (
        <span className={`${css.error} ${cssClass({ gap, paddingTop: padding })}`} data-testid={testId}>
          <Icon {...icon} testId={partName(testId, 'icon')} />
          <Text {...letters} testId={partName(testId, 'text')}>
            {children}
          </Text>
        </span>
      )}
    </span>
  );
}

/** Ties an input to its error line, for those who listen. */
export function useErrorAriaAttributes(error: string | undefined) {
  const id = useId();
  return {
    id,
    ariaAttributes: { 'aria-describedby': error ? id : undefined, 'aria-invalid': error ? true : undefined },
  };
}
