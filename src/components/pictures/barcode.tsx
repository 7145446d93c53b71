import { cssClass } from '../../design/cssClass';
import { BarcodeStyle } from '../../design/styles/media';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { boolean, real, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import { Text } from '../text/Text';
import { useReportDocumentError } from '../useReportDocumentError';
import { encodeCodabar } from './encodeCodabar';
import { ScannableCodeImage } from './ScannableCodeImage';
import css from './ScannableCodeImage.module.css';

const BarcodeDefinition = record('BarcodeDefinition', {
  ...header,
  /** The text of the barcode: digits and the characters -$:/.+ only. With any other character, nothing is shown. */
  data: required(bound.name()),
  color: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  /** In pixels. Default: as wide as the barcode needs. */
  width: bound.real(),
  /** In pixels. Default: 80. */
  height: bound.real(),
  /** Shows the content as a text below the bars. */
  drawText: bound.boolean(true),
  /** A text for screen readers. */
  semanticLabel: bound.text(),
});

const BarcodeLegacyProperties = record('BarcodeLegacyProperties', {
  data: required(text()),
  color: text(),
  backgroundColor: text(),
  width: real(),
  height: real(),
  drawText: boolean(true),
  semanticLabel: text(),
});

/** A barcode in the Codabar format. */
export const barcode = component(
  BarcodeDefinition,
  ({ data, color, backgroundColor, width, height = 80, drawText, semanticLabel }, self) => {
    const style = useStyle(BarcodeStyle);
    const code = encodeCodabar(data);
    // An empty text is no error: the page's state may deliver the text later.
    const isInvalid = !code && data !== '';
    useReportDocumentError(
      self,
      isInvalid ? 'A barcode can hold up to 1000 characters: digits and "-$:/.+".' : undefined,
    );
    if (!code) return null;
    return (
      <ScannableCodeImage
        self={self}
        label={semanticLabel}
        color={color ?? style.defaultBarCodeColor}
        background={backgroundColor}
        className={cssClass({ width: width ?? 2 * code.width, minHeight: height })}
        size={[code.width, 1]}
        path={code.path}
      >
        {drawText && (
          <Text
            align="center"
            color={style.defaultTextColor}
            maxLines={1}
            textOverflow="wrap"
            styleOverrides={{ minFontSize: 8 }}
            className={css.text}
            testId={self.partName('barcode')}
          >
            {data}
          </Text>
        )}
      </ScannableCodeImage>
    );
  },
  {
    older: {
      record: BarcodeLegacyProperties,
      rules: {
        color: { from: 'color', as: convertOlder.color },
        backgroundColor: { from: 'backgroundColor', as: convertOlder.color },
      },
    },
  },
);
