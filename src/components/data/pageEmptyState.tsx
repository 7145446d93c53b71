import { cssClass } from '../../design/cssClass';
import { PageEmptyStatesStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { fontSize } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { nested, record } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import { Button } from '../buttons/Button';
import { Picture } from '../pictures/Picture';
import { Text } from '../text/Text';
import css from './pageEmptyState.module.css';

const PageEmptyStateStyleOverrides = record('PageEmptyStateStyleOverrides', {
  /** An image to show instead of the default one: a URL, or the path of an image that is part of the app. */
  imagePath: bound.text(),
  /** For an image that is part of the app: the package that contains the image. */
  packageName: bound.text(),
  headerFontSize: bound.oneOf(fontSize)(),
  /** The smallest font size to which a long title shrinks. */
  minHeaderFontSize: bound.oneOf(fontSize)(),
  /** The maximum number of lines of the title. */
  headerMaxLines: bound.integer(),
  textFontSize: bound.oneOf(fontSize)(),
  /** The smallest font size to which a long text shrinks. */
  minTextFontSize: bound.oneOf(fontSize)(),
  /** The maximum number of lines of the text. */
  textMaxLines: bound.integer(),
});

const PageEmptyStateDefinition = record('PageEmptyStateDefinition', {
  ...header,
  /** The text below the title. */
  text: bound.text(''),
  /** The title. */
  headerText: bound.text(''),
  /** The text of the main button. Without a text the button is not shown. */
  primaryButtonText: bound.text(''),
  /** The text of the second button. Without a text the button is not shown. */
  secondaryButtonText: bound.text(''),
  primaryButtonOnPressed: action(),
  secondaryButtonOnPressed: action(),
  /** A text for screen readers. */
  semanticLabel: bound.text(),
  styleOverrides: nested(PageEmptyStateStyleOverrides)(),
});

/** A picture, texts and up to two buttons, shown in place of a page that has no content. */
export const pageEmptyState = component(PageEmptyStateDefinition, (properties, self) => {
  const {
    text,
    headerText,
    primaryButtonText,
    secondaryButtonText,
    semanticLabel,
    styleOverrides: overrides,
  } = properties;
  const style = useStyle(PageEmptyStatesStyle, overrides);
  return (
    <div {...self.root} {...ariaAttributes(semanticLabel)} className={css.state}>
      <Picture
        path={overrides?.imagePath ?? style.defaultImage}
        package={style.packageName}
        fill={style.imageFill}
        width={style.imageSize}
        ratio={1}
        className={css.picture}
        testId={self.partName('image')}
      />
      {headerText && (
        <Text
          {...textStyleOfPart(style, 'header')}
          align={style.headerAlign}
          maxLines={style.headerMaxLines}
          minFontSize={overrides?.minHeaderFontSize}
          className={cssClass({ marginTop: style.headerTopPadding })}
          testId={self.partName('header')}
        >
          {headerText}
        </Text>
      )}
      {text && (
        <Text
          {...textStyleOfPart(style, 'text')}
          align={style.textAlign}
          maxLines={style.textMaxLines}
          minFontSize={overrides?.minTextFontSize}
          className={cssClass({ marginTop: style.textTopPadding, width: style.textWidth })}
          testId={self.partName('text')}
        >
          {text}
        </Text>
      )}
      <div
        className={`${css.buttons} ${cssClass({ marginTop: style.buttonTopPadding, gap: style.buttonRightPadding })}`}
      >
        {secondaryButtonText && (
          <Button
            text={secondaryButtonText}
            variant="secondary"
            onTap={properties.secondaryButtonOnPressed}
            shrinkWrapText={false}
            testId={self.partName('secondary_button')}
          />
        )}
        {primaryButtonText && (
          <Button
            text={primaryButtonText}
            onTap={properties.primaryButtonOnPressed}
            shrinkWrapText={false}
            testId={self.partName('primary_button')}
          />
        )}
      </div>
    </div>
  );
});
