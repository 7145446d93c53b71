import { buildUrlIfBundledAssetPath } from '../../design/buildUrlIfBundledAssetPath';
import { cssClass } from '../../design/cssClass';
import { FileUploaderStyle } from '../../design/styles/inputs';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import { Button } from '../buttons/Button';
import { AlertMessage } from '../overlays/AlertMessage';
import { Text } from '../text/Text';
import css from './fileUploader.module.css';
import { objectFits } from './Picture';

const FileUploaderDefinition = record('FileUploaderDefinition', {
  ...header,
  /** A text for screen readers. */
  semanticLabel: bound.text(),
  /** The text above the button. */
  boxText: requiredOrNull(bound.text()),
  /**
   * The action that runs on a tap on the button. "action:get_image_and_upload" lets shoppers choose and send a photo.
   * For other files, open a web page that uploads them: see the chapter "web-pages".
   */
  onBrowsePressed: action(),
  /** The text of the button. */
  buttonText: requiredOrNull(bound.text()),
  /** Which image is shown above the text. */
  variant: bound.oneOf(oneOf(['image', 'document', 'file']))('image'),
  /** Shows `errorText` as an error message. */
  hasError: bound.boolean(false),
  errorText: bound.text(''),
  /** The text of a button in the error message. Without a text there is no button. */
  errorButtonText: bound.text(''),
  /** The action that runs when the shopper taps the button in the error message. */
  errorButtonFunction: action(),
});

const pictureKeys = {
  image: ['uploadImage', 'uploadErrorImage'],
  document: ['uploadDocument', 'uploadErrorDocument'],
  file: ['uploadFile', 'uploadErrorFile'],
} as const;

/**
 * A box with a button for uploading a file. This component only runs the button's action. The action lets the shopper
 * choose a file, and uploads it.
 */
export const fileUploader = component(FileUploaderDefinition, ({ hasError, ...properties }, self) => {
  const style = useStyle(FileUploaderStyle);
  const picture = style[pictureKeys[properties.variant][hasError ? 1 : 0]];
  const frameClass = cssClass({
    paddingBlock: style.containerMargin,
    '--side': style.containerMargin,
    '--radius': style.radius,
    '--line': hasError ? style.errorColor : style.dotColor,
    '--dashes': style.dashPattern.join(' '),
  });
  const errorButton = {
    key: self.partName('action_error'),
    text: properties.errorButtonText,
    onTap: () => properties.errorButtonFunction?.(),
  };
  return (
    <div {...self.root} {...ariaAttributes(properties.semanticLabel)} className={`${css.uploader} ${frameClass}`}>
      <svg className={css.outline} aria-hidden="true">
        <rect />
      </svg>
      {hasError && (
        <div className={`${css.alert} ${cssClass({ padding: style.alertPadding, paddingBottom: 0 })}`} role="alert">
          <AlertMessage
            alertType="error"
            message={properties.errorText}
            actions={errorButton.text ? [errorButton] : []}
            testId={self.partName('alert')}
          />
        </div>
      )}
      <img
        src={buildUrlIfBundledAssetPath(picture, style.packageName)}
        alt=""
        width={style.imageWidth}
        height={style.imageHeight}
        className={cssClass({
          objectFit: objectFits[style.imageFit],
          marginTop: hasError ? style.imageErrorTopPadding : style.imageTopPadding,
          marginBottom: style.imageBottomPadding,
        })}
      />
      <Text {...textStyleOfPart(style, 'text')} align={style.textAlign} testId={self.partName('boxText')}>
        {properties.boxText}
      </Text>
      <div className={cssClass({ paddingTop: style.buttonTopPadding })}>
        <Button
          text={properties.buttonText}
          variant="secondary"
          onTap={properties.onBrowsePressed}
          testId={self.partName('button')}
        />
      </div>
    </div>
  );
});
