import { useMemo } from 'react';
import { encode } from 'uqr';
import { cssClass } from '../../design/cssClass';
import { QrCodeStyle } from '../../design/styles/media';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { useReportDocumentError } from '../useReportDocumentError';
import { qrCodeToRoundedSvgPath, qrCodeToSvgPath } from './qrCodePath';
import { ScannableCodeImage } from './ScannableCodeImage';

const QrCodeStyleOverrides = record('QrCodeStyleOverrides', {
  color: bound.oneOf(color)(),
  /** The width and height, in pixels. */
  size: bound.real(),
});

const QrCodeDefinition = record('QrCodeDefinition', {
  ...header,
  /** The text of the QR code. If it has more than 2,331 bytes, nothing is shown. */
  data: required(bound.name()),
  /** Rounds the corners of the squares. */
  roundEdges: bound.boolean(false),
  /** A text for screen readers. */
  semanticLabel: bound.text(),
  styleOverrides: nested(QrCodeStyleOverrides)(),
});

/** A text as a QR code. */
export const qrCode = component(
  QrCodeDefinition,
  ({ data, roundEdges, semanticLabel, styleOverrides: overrides }, self) => {
    const style = useStyle(QrCodeStyle, overrides);
    const modules = useMemo(() => encodeQrCode(data), [data]);
    useReportDocumentError(self, modules ? undefined : 'The text is too long for a QR code.');
    if (!modules) return null;
    return (
      <ScannableCodeImage
        self={self}
        label={semanticLabel}
        color={style.color}
        className={cssClass({ width: style.size, aspectRatio: 1 })}
        size={[modules.length, modules.length]}
        // The text can be empty until the page's state provides it. Until then, only the background is drawn.
        path={data && (roundEdges ? qrCodeToRoundedSvgPath : qrCodeToSvgPath)(modules)}
      />
    );
  },
);

/**
 * Returns the rows of a QR code, including the free border around it. Dark squares are true. Returns undefined if the
 * text is too long.
 */
function encodeQrCode(data: string): readonly (readonly boolean[])[] | undefined {
  const bytes = new TextEncoder().encode(data);
  return bytes.length > maxBytes ? undefined : encode([...bytes], { ecc: 'M', border: 4 }).data;
}

const maxBytes = 2331;
