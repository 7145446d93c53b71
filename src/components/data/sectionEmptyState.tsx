import { cssClass } from '../../design/cssClass';
import { SectionEmptyStatesStyle } from '../../design/styles/feedback';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { nested, record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { Picture } from '../pictures/Picture';
import { Text } from '../text/Text';

const SectionEmptyStateStyleOverrides = record('SectionEmptyStateStyleOverrides', {
  /** An image to show instead of the default one: a URL, or the path of an image that is part of the app. */
  imagePath: bound.text(),
  /** For an image that is part of the app: the package that contains the image. */
  packageName: bound.text(),
});

const SectionEmptyStateDefinition = record('SectionEmptyStateDefinition', {
  ...header,
  text: bound.text(),
  /** Has no effect. Use the `imagePath` in `styleOverrides`. */
  imagePath: bound.text(),
  styleOverrides: nested(SectionEmptyStateStyleOverrides)(),
});

/** A picture and a text, shown in place of a section that has no content. */
export const sectionEmptyState = component(SectionEmptyStateDefinition, ({ text, styleOverrides: overrides }, self) => {
  const style = useStyle(SectionEmptyStatesStyle, overrides);
  return (
    <div {...self.root} className={`${layout.column} ${cssClass({ width: style.sectionEmptyWidth })}`}>
      <Picture
        path={overrides?.imagePath ?? style.defaultImage}
        package={style.packageName}
        fill={style.imageFill}
        width={style.imageSize}
        ratio={1}
        testId={self.partName('image')}
      />
      {text && (
        <Text
          {...textStyleOfPart(style, 'text')}
          align={style.textAlign}
          className={cssClass({ marginTop: style.textTopPadding, width: style.textWidth })}
          testId={self.partName('text')}
        >
          {text}
        </Text>
      )}
    </div>
  );
});
