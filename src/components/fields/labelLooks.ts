/*
 * Regroups a flat set of overrides into the nested groups that `FieldLooks` describes, with one
 * mapping for both a theme's overrides and a document's settled ones.
 */
import type { InputTextLabelStyleOverrides as StyleOverrides } from '../../design/styles/inputs';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import type { InputTextLabelStyleOverrides } from './definitions';
import type { FieldLooks } from './FieldFrame';

/** How a document or a theme changes the texts around a text field. */
export function labelLooks(own: StyleOverrides | Settled<Of<typeof InputTextLabelStyleOverrides>>): FieldLooks {
  // Nothing gets a default here. Each group exists even if none of its overrides is set, and an
  // unset `labelFontSize` leaves `fontSize` present as undefined, so spreading a group over other
  // styles would erase theirs.
  return {
    label: { fontSize: own.labelFontSize, fontWeight: own.labelFontWeight },
    optional: {
      fontSize: own.optionalTextFontSize,
      fontWeight: own.optionalTextFontWeight,
      color: own.optionalTextColor,
    },
    hint: { fontSize: own.hintTextFontSize, lineHeight: own.hintTextLineHeight, color: own.hintTextColor },
    error: {
      fontSize: own.errorTextFontSize,
      fontWeight: own.errorTextFontWeight,
      lineHeight: own.errorTextLineHeight,
    },
    errorColor: own.errorTextColor,
    errorIcon: { name: own.errorIconName, family: own.errorIconFontFamily, size: own.errorIconSize },
    iconGap: own.iconRightMargin,
  };
}
