/*
 * Draws a native checkbox with the role of a switch. It keeps no state of its own: the caller
 * passes `checked` and has to update it in `onChange`, or React sets the input back to the old
 * value.
 */
import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { ToggleStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import { enableSwitchDragging } from './enableSwitchDragging';
import css from './inputs.module.css';

interface SwitchProps {
  readonly checked: boolean;
  readonly disabled?: boolean | undefined;
  /**
   * Receives the state after the tap, not the one that is shown now.
   */
  readonly onChange: (checked: boolean) => void;
  readonly label: string | undefined;
  /** Default: the colours of the theme. */
  readonly colors?: { readonly track: ColorToken | undefined; readonly active: ColorToken | undefined };
  /** Attributes that connect the switch with its error message for screen readers. */
  readonly ariaAttributes?: object;
  readonly testId?: string | undefined;
}

/** A switch without a visible label. */
export function Switch({ checked, disabled, onChange, label, colors, ariaAttributes, testId }: SwitchProps): ReactNode {
  const style = useStyle(ToggleStyle);
  // Each colour falls back on its own: if only `active` is given, the track still takes the
  // theme's colour.
  const { track = style.trackColor, active = style.activeColor } = colors ?? {};
  return (
    <input
      ref={enableSwitchDragging}
      type="checkbox"
      role="switch"
      aria-checked={checked}
      className={`${css.switch} ${cssClass({ '--scale': String(style.scale), '--off': track, '--on': active })}`}
      checked={checked}
      disabled={disabled}
      onChange={({ target }) => onChange(target.checked)}
      aria-label={label}
      {...ariaAttributes}
      data-testid={testId}
    />
  );
}
