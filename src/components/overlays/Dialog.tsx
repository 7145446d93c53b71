import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { cssClass } from '../../design/cssClass';
import { iconFontFamily } from '../../design/enumerations';
import { DialogStyle } from '../../design/styles/overlays';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { color } from '../../design/tokens';
import { ActionDefinition, action } from '../../engine/actions/records';
import { component, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header, type NodeDefinition, nodes } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/resolveProperties';
import type { Layer } from '../../engine/overlays/layer';
import { appText } from '../../platform/texts/appText';
import { boolean, oneOf, type Report, readNestedAndReportOrThrow, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { Button } from '../buttons/Button';
import { IconButton } from '../buttons/IconButton';
import { convertOlder } from '../convertOlder';
import { Text } from '../text/Text';
import { DecorativeWarningStripe } from './DecorativeWarningStripe';
import css from './Dialog.module.css';

const DialogStyleOverrides = record('DialogStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
  primaryButtonBackgroundColor: bound.oneOf(color)(),
  primaryButtonFontColor: bound.oneOf(color)(),
  secondaryButtonBackgroundColor: bound.oneOf(color)(),
  secondaryButtonFontColor: bound.oneOf(color)(),
  /** The colour of the main button, if `dialogType` is not "normal". */
  primaryButtonBackgroundColorCritical: bound.oneOf(color)(),
  /** The colour of the main button's text, if `dialogType` is not "normal". */
  primaryButtonFontColorCritical: bound.oneOf(color)(),
  /** The colour of the second button, if `dialogType` is not "normal". */
  secondaryButtonBackgroundColorCritical: bound.oneOf(color)(),
  /** The colour of the second button's text, if `dialogType` is not "normal". */
  secondaryButtonFontColorCritical: bound.oneOf(color)(),
  /** The radius of the corners, in pixels. */
  borderRadius: bound.real(),
  /** The icon of the close button. */
  icon: bound.text(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
});

const DialogDefinition = record('DialogDefinition', {
  ...header,
  title: bound.text(''),
  /** The text below the title. */
  description: bound.text(''),
  /** The action that runs on a tap on the main button. */
  primaryButtonOnPressed: action(),
  /** The action that runs on a tap on the second button. */
  secondaryButtonOnPressed: action(),
  /** The action that runs when the shopper closes the dialog without using one of the two buttons. */
  onClose: action(),
  /** The text of the main button. Without a text the button is not shown. */
  primaryButtonLabel: bound.text(),
  /** The text of the second button. Without a text the button is not shown. */
  secondaryButtonLabel: bound.text(),
  /** The name of the dialog for screen readers. */
  semanticLabel: bound.text(),
  /** The text of the close button for screen readers. */
  semanticClose: bound.text(),
  /** Shows a close button. */
  showClose: bound.boolean(true),
  /** If true, a tap outside of the dialog closes the dialog, and also the tray or page that contains it. */
  barrierDismissible: bound.boolean(false),
  /** If false, the back button of the phone doesn't close the dialog. */
  enableBack: bound.boolean(true),
  /** "takeover" fills the whole screen. */
  variant: bound.oneOf(oneOf(['modal', 'takeover']))('modal'),
  /**
   * "destructive" shows the main button in the warning colour. "criticallyHigh" also adds a warning stripe at the top.
   */
  dialogType: bound.oneOf(oneOf(['normal', 'destructive', 'criticallyHigh']))('normal'),
  styleOverrides: nested(DialogStyleOverrides)(),
});

const DialogLegacyProperties = record('DialogLegacyProperties', {
  title: text(''),
  description: text(''),
  actions: nodes(),
  semanticTitle: text(),
  semanticClose: text(),
  showClose: boolean(true),
  barrierDismissible: boolean(false),
  enableBack: boolean(true),
});

export type DialogProps = Props<typeof DialogDefinition, CodeProps>;

interface CodeProps {
  readonly title: string;
  readonly description: string;
  /** The tray or page that contains the dialog. It closes together with the dialog. */
  readonly layer: Layer;
}

/**
 * A box with a question and up to two buttons. The dialog is the content of a tray or page, and closes together with
 * it.
 */
export function Dialog(props: DialogProps): ReactNode {
  const { variant = 'modal', dialogType = 'normal', styleOverrides: overrides = {}, testId } = props;
  const style = useStyle(DialogStyle, overrides);
  const closeDialog = useCloseDialog(props);
  const isModal = variant === 'modal';
  const isCritical = dialogType === 'criticallyHigh';
  const padding = isCritical ? style.paddingDashedPattern : style.paddingNotDashedPattern;
  const boxClass = cssClass({
    padding,
    '--padding': padding,
    paddingTop: isCritical ? 0 : undefined,
    background: style.backgroundColor,
    boxShadow: style.elevation,
    borderRadius: isModal ? style.borderRadius : undefined,
    minWidth: isModal ? `min(${style.modalMaxWidth}px, 100%)` : undefined,
    maxHeight: isModal ? `min(${style.modalMaxHeightPercentage * 100}dvh, 100cqh - 2 * var(--inset))` : undefined,
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keyboards use the close button inside
    // biome-ignore lint/a11y/useKeyWithClickEvents: keyboards use the close button inside
    <div
      className={`${css.container} ${css[variant]} ${cssClass({ '--inset': isModal ? style.paddingModalVariant : 0 })}`}
      data-testid={testId}
      onClick={({ target, currentTarget }) => target === currentTarget && props.barrierDismissible && closeDialog()}
    >
      <section className={`${css.box} ${boxClass}`} aria-label={props.semanticLabel}>
        {isCritical && (
          <div className={cssClass({ marginBottom: style.heigthDashedPattern })}>
            <DecorativeWarningStripe />
          </div>
        )}
        <Header {...props} onClose={closeDialog} />
        <div
          className={`${css.description} ${cssClass({ marginBlock: `${style.heigthBetweenTitleDescription} ${style.heightBottomSizedBox}` })}`}
        >
          <Text lineHeight={style.descriptionLineHeight} testId={partName(testId, 'description')}>
            {props.description}
          </Text>
        </div>
        <Buttons {...props} />
      </section>
    </div>
  );
}

/** The title and the close button. */
function Header({ title, showClose, semanticClose, styleOverrides, onClose, testId }: DialogProps): ReactNode {
  const style = useStyle(DialogStyle, styleOverrides);
  return (
    <div className={css.header}>
      <Text
        {...textStyleOfPart(style, 'title')}
        className={css.title}
        wrapWords={false}
        testId={partName(testId, 'title')}
      >
        {title}
      </Text>
      {showClose !== false && (
        <IconButton
          icon={{ name: style.icon, family: style.iconFontFamily }}
          variant="tertiary"
          size="small"
          label={semanticClose}
          onTap={onClose}
          testId={partName(testId, 'close_button')}
        />
      )}
    </div>
  );
}

function Buttons(props: DialogProps): ReactNode {
  const { primaryButtonLabel, secondaryButtonLabel, dialogType = 'normal', styleOverrides = {}, testId } = props;
  const style = useStyle(DialogStyle);
  const isNormal = dialogType === 'normal';
  const colors = isNormal ? getNormalColors(styleOverrides) : getCriticalColors(styleOverrides, style);
  const primary = primaryButtonLabel && (
    <Button
      text={primaryButtonLabel}
      onTap={props.primaryButtonOnPressed}
      backgroundColor={colors.primaryBackground}
      styleOverrides={{ fontColor: colors.primaryText }}
      testId={partName(testId, 'primary_button')}
    />
  );
  const secondary = secondaryButtonLabel && (
    <Button
      variant="secondary"
      text={secondaryButtonLabel}
      onTap={props.secondaryButtonOnPressed}
      backgroundColor={colors.secondaryBackground}
      styleOverrides={{ fontColor: colors.secondaryText }}
      testId={partName(testId, 'secondary_button')}
    />
  );
  const gap = isNormal ? style.rightSpaceSecondaryButtonLabel : style.rightSpacePrimaryButtonLabel;
  // The main button is on the right, but in a warning it is on the left.
  return (
    <div className={`${css.buttons} ${cssClass({ gap })}`}>
      {!isNormal && primary}
      {secondary}
      {isNormal && primary}
    </div>
  );
}

type DialogStyleOverrides = NonNullable<DialogProps['styleOverrides']>;

function getNormalColors(overrides: DialogStyleOverrides) {
  return {
    primaryBackground: overrides.primaryButtonBackgroundColor,
    primaryText: overrides.primaryButtonFontColor,
    secondaryBackground: overrides.secondaryButtonBackgroundColor,
    secondaryText: overrides.secondaryButtonFontColor,
  };
}

function getCriticalColors(overrides: DialogStyleOverrides, style: DialogStyle) {
  return {
    primaryBackground: overrides.primaryButtonBackgroundColorCritical ?? style.backgroundCritical,
    primaryText: overrides.primaryButtonFontColorCritical,
    secondaryBackground: overrides.secondaryButtonBackgroundColorCritical,
    secondaryText: overrides.secondaryButtonFontColorCritical,
  };
}

/**
 * Returns a function that closes the dialog. `onClose` runs before the dialog closes, also when the phone's back button
 * closes it.
 */
function useCloseDialog({ layer, enableBack = true, onClose }: DialogProps): () => void {
  const handleBackButton = useEffectEvent(() => {
    if (enableBack) onClose?.();
    return enableBack;
  });
  useEffect(() => layer.addLeaveGuard(() => handleBackButton()), [layer]);
  return () => {
    // `layer.close` skips the leave guard, which would run `onClose` a second time.
    onClose?.();
    layer.close();
  };
}

export const dialog = component(
  DialogDefinition,
  ({ key, semanticClose, ...properties }, self) => {
    const { layer } = useNodeScope();
    return (
      <Dialog
        {...properties}
        semanticClose={semanticClose ?? appText('dismiss')}
        layer={layer}
        testId={self.root['data-testid']}
      />
    );
  },
  {
    older: {
      record: DialogLegacyProperties,
      rules: {
        primaryButtonLabel: { from: 'actions', as: buttonLabelReader('flatButton') },
        primaryButtonOnPressed: { from: 'actions', as: buttonActionReader('flatButton') },
        secondaryButtonLabel: { from: 'actions', as: buttonLabelReader('outlineButton') },
        secondaryButtonOnPressed: { from: 'actions', as: buttonActionReader('outlineButton') },
        semanticLabel: { from: 'semanticTitle' },
      },
    },
    padding: 'no',
  },
);

type LegacyButtons = readonly NodeDefinition[];

/**
 * In older documents, the buttons of a dialog are components: a "flatButton" is the main button, an "outlineButton" the
 * second one.
 */
function buttonLabelReader(type: string) {
  return (buttons: LegacyButtons) => convertOlder.text(findButtonParameters(buttons, type)?.text);
}

function buttonActionReader(type: string) {
  return (buttons: LegacyButtons, report: Report) => {
    const document = findButtonParameters(buttons, type)?.action;
    return document === undefined
      ? undefined
      : readNestedAndReportOrThrow(ActionDefinition, document, 'actions', report);
  };
}

function findButtonParameters(buttons: LegacyButtons, type: string) {
  return buttons.find((button) => button.type === type)?.parameters;
}
