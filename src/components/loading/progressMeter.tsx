import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { smallOrLarge } from '../../design/enumerations';
import { ProgressMeterStyle } from '../../design/styles/feedback';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf, real, text } from '../../records/codecs';
import { record } from '../../records/record';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './progressMeter.module.css';

const ProgressMeterDefinition = record('ProgressMeterDefinition', {
  ...header,
  /** The text above the bar while the progress is below 1. */
  label: bound.text(),
  /** The position of the text above the bar. */
  labelPosition: bound.oneOf(oneOf(['left', 'center', 'right']))('left'),
  /** The height of the bar. */
  size: bound.oneOf(smallOrLarge)('small'),
  /** An error message. The message replaces the text above the bar, and changes the bar's colour. */
  errorMessage: bound.text(),
  /** The text above the bar when the progress is 1. */
  successMessage: bound.text(),
  /** From 0 to 1. */
  progress: bound.real(0),
  /** The text for screen readers. Default: the text above the bar. */
  semanticLabel: bound.text(),
});

const ProgressMeterLegacyProperties = record('ProgressMeterLegacyProperties', {
  height: real(4),
  width: real(140),
  percent: real(),
  color: text('primary'),
  semanticLabel: text(),
});

/** A progress bar with a message above it. */
export const progressMeter = component(
  ProgressMeterDefinition,
  ({ label, labelPosition, size, errorMessage, successMessage, progress, semanticLabel }, self) => {
    const style = useStyle(ProgressMeterStyle);
    const stateWithoutError = progress >= 1 ? 'Done' : 'Progressing';
    const state = errorMessage ? 'Error' : stateWithoutError;
    const message = { Error: errorMessage, Done: successMessage, Progressing: label }[state];
    const barClass = cssClass({
      height: size === 'large' ? style.progressMeterLargeHeight : style.progressMeterSmallHeight,
      borderRadius: style.progressMeterBorderRadius,
      backgroundColor: style.progressMeterBackgroundColor,
      '--fill': style[`progressMeter${state}Color`],
      '--pace': `${style.transitionDuration}ms`,
    });
    const filledFraction = Math.min(1, Math.max(0, progress || 0));
    const percent = Math.round((progress || 0) * 100);
    return (
      <div {...self.root} className={css.meter}>
        {message && <ProgressMessage state={state} position={labelPosition} text={message} self={self} />}
        <div
          className={`${css.bar} ${barClass}`}
          role="progressbar"
          aria-label={semanticLabel ?? message}
          aria-valuenow={percent}
          aria-valuetext={`${percent}%`}
        >
          <div style={{ width: `${filledFraction * 100}%` }} />
        </div>
      </div>
    );
  },
  {
    older: {
      record: ProgressMeterLegacyProperties,
      rules: { progress: { from: 'percent', as: (percent: number) => percent / 100, wins: true } },
    },
  },
);

interface MessageProps {
  readonly state: 'Error' | 'Done' | 'Progressing';
  readonly position: keyof typeof flexPositions;
  readonly text: string;
  readonly self: Self;
}

function ProgressMessage({ state, position, text, self }: MessageProps): ReactNode {
  const style = useStyle(ProgressMeterStyle);
  const icon = { Error: style.errorIcon, Done: style.doneIcon, Progressing: undefined }[state];
  const positionClass = cssClass({ justifyContent: flexPositions[position], marginBottom: style.messageBottomSpacing });
  return (
    <div className={`${css.message} ${positionClass}`}>
      {icon && (
        <span className={`${css.icon} ${cssClass({ marginInlineEnd: style.iconRightSpacing })}`}>
          <Icon
            name={icon.iconName}
            family={icon.fontFamily}
            size={style.iconSize}
            color={state === 'Error' ? style.errorIconColor : style.doneIconColor}
            testId={self.partName('icon')}
          />
        </span>
      )}
      <Text
        {...textStyleOfPart(style, 'message')}
        color={style[`message${state}Color`]}
        testId={self.partName('text_to_show')}
      >
        {text}
      </Text>
    </div>
  );
}

/** `start` and `end` depend on the text direction: in Arabic, "left" puts the message on the right. */
const flexPositions = { left: 'start', center: 'center', right: 'end' } as const;
