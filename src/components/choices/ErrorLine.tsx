import type { ComponentProps, ReactNode } from 'react';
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
  /** The space above the error message. */
  readonly padding: SpaceToken | number;
  readonly textProps: ComponentProps<typeof Text>;
  readonly testId?: string | undefined;
  readonly children: string | undefined;
}

/**
 * An error message with an icon. The outer element always exists, because screen readers only announce texts that are
 * added to an existing live region.
 */
export function ErrorLine({ id, icon, gap, padding, textProps, testId, children }: ErrorLineProps): ReactNode {
  return (
    <span id={id} aria-live="polite">
      {children && (
        <span className={`${css.error} ${cssClass({ gap, paddingTop: padding })}`} data-testid={testId}>
          <Icon {...icon} testId={partName(testId, 'icon')} />
          <Text {...textProps} testId={partName(testId, 'text')}>
            {children}
          </Text>
        </span>
      )}
    </span>
  );
}

/** Returns the attributes that connect an input with its error message for screen readers. */
export function errorAttributes(errorId: string, error: string | undefined) {
  return { 'aria-describedby': error ? errorId : undefined, 'aria-invalid': error ? true : undefined };
}
