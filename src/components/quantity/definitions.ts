import { axis, textAlign } from '../../design/enumerations';
import { smallOrMedium } from '../../design/inputEnumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { integer, listOf, required, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { BoxShadowOverrides } from '../cards/boxShadow';
import { amount } from './amountLimits';

/** An amount that shoppers can select with one tap. */
const QuantityAddSuggestedItem = record('QuantityAddSuggestedItem', {
  /** The text of the button. */
  label: required(text()),
  /** The amount. */
  value: required(integer()),
});

const pickerFields = {
  /**
   * The id of the product, which is sent with the amount. All controls that have the same product id and the same
   * actions show the same amount, on every page.
   */
  identifier: bound.text(''),
  /** A text that the backend receives as `type`, together with the amount. */
  hType: bound.text(''),
  /** Has no effect. */
  additionalInfo: bound.textMap(),
  /** The amount that is in the cart already. */
  initialValue: amount(),
  /** The lowest amount that shoppers can select, apart from 0. */
  start: amount(0),
  /** The highest amount that shoppers can select. */
  end: amount(9999),
  /** The lowest amount for which the `warningMessage` is shown. */
  warningValue: amount(10000),
  /** A warning about high amounts, shown above the control. Example: "More than 4 arrive in two deliveries". */
  warningMessage: bound.text(),
  /** An error message above the control. It is shown as long as the document contains it. */
  errorMessage: bound.text(),
  /**
   * The action that runs shortly after the last change of the amount. The backend receives the new amount as
   * `quantity`.
   */
  onChanged: action(),
  /**
   * The action that runs instead of `onChanged` if `enableBlur` is true. Despite its name, this action doesn't wait
   * until the shopper leaves the field.
   */
  onBlur: action(),
  /** If true, a change of the amount runs `onBlur` instead of `onChanged`. */
  enableBlur: bound.boolean(false),
  /**
   * If true, the `warningMessage` can appear even before the shopper has changed the amount. In a component of the type
   * "quantity", the action `onChanged` then also runs once for the initial amount.
   */
  initialValidation: bound.boolean(false),
  /** If true, shoppers can't change the amount. */
  disabled: bound.boolean(false),
  /** Has no effect: the amount that a shopper has selected is always kept. */
  keepAlive: bound.boolean(false),
  /** The name of the product for screen readers. */
  semanticLabel: bound.text(),
  /**
   * Any text. When this text changes, the control is reset to the amount in the document, and the shopper's selection
   * is lost.
   */
  replacementKey: bound.text(),
};

const quantityAddFields = {
  ...pickerFields,
  /** The amount that is shown if the cart doesn't contain the product yet. */
  suggestValue: amount(),
  /** Has no effect. */
  onWarning: action(),
  /** Shows moving dots in the button and ignores taps. Use this while a request is running. */
  isLoading: bound.boolean(false),
  /** Has no effect. */
  allowOverflow: bound.boolean(false),
  /** The text of the button if the cart doesn't contain the product yet. */
  addButtonText: bound.text(''),
  /** The text of the button if the cart already contains the product, but not in the selected amount. */
  updateButtonText: bound.text(''),
  /** Has no effect. */
  isSelected: bound.boolean(false),
  /**
   * The action that runs on a tap on the button. The backend receives the new amount as `quantity`, and the amount in
   * the cart as `oldQuantity`.
   */
  onAddPressed: action(),
  /** Amounts that shoppers can select with one tap. */
  suggestedItems: listOf(QuantityAddSuggestedItem)(),
};

export const CustomQuantityAddDefinition = record('CustomQuantityAddDefinition', {
  ...header,
  ...quantityAddFields,
  /**
   * The content of a tray that explains returnable containers, such as bottles. A tap on the info icon opens the tray.
   */
  infoTrayContent: bound.node(),
  /** The title of the tray that shows the `infoTrayContent`. */
  infoTrayTitle: bound.node(),
  /** The title above the picker for returned containers, such as empty bottles. */
  returnableInfoTitle: bound.text(''),
  /** The text next to the picker for returned containers, such as empty bottles. */
  returnableInfoMessage: bound.text(''),
  /** A text below the picker for returned containers, such as "You save $0.90". */
  returnableSavingsText: bound.text(''),
  /** The initial number of empty containers that the shopper gives back. */
  initialReturnableQuantity: amount(0),
  /** The lowest number of containers that shoppers can return, apart from 0. */
  returnableQuantityStart: amount(0),
  /**
   * The number of returnable containers in one piece of the product, such as 6 for a pack of six bottles. Shoppers can
   * return at most this number times the selected amount.
   */
  packSize: amount(1),
  /** The action that runs instead of `onReturnableChanged` if `enableBlur` is true. */
  onReturnableBlur: action(),
  /**
   * The action that runs shortly after the shopper has changed the number of empty containers to give back. The backend
   * receives this number as `quantity_returnable`.
   */
  onReturnableChanged: action(),
});

export const QuantifierDefinition = record('QuantifierDefinition', {
  ...header,
  size: bound.oneOf(smallOrMedium)('small'),
  /** The number. Bind it to an entry of the page's state, so that the actions of the buttons can change it. */
  value: amount(0),
  /** If true, shoppers can't change the number. */
  disabled: bound.boolean(false),
  /** The action that runs when a number is typed. The backend receives the number as `value`. */
  onChanged: action(),
  /** Has no effect: what a shopper has typed is always kept. */
  keepAlive: bound.boolean(false),
  /** The action that runs when the shopper leaves the field, if `enableBlur` is true. */
  onBlur: action(),
  /** Runs `onBlur` when the shopper leaves the field. */
  enableBlur: bound.boolean(false),
  /**
   * The action that runs on a tap on the minus button. The number only changes if this action changes it. Without an
   * action the button is disabled.
   */
  onMinusPressed: action(),
  /**
   * The action that runs on a tap on the plus button. The number only changes if this action changes it. Without an
   * action the button is disabled.
   */
  onPlusPressed: action(),
  /** Disables the minus button. */
  minusDisabled: bound.boolean(false),
  /** Disables the plus button. */
  plusDisabled: bound.boolean(false),
  /** The label of the number field for screen readers, such as "Seats". */
  semanticLabel: bound.text(),
});

const ScrollableQuantifierStyleOverrides = record('ScrollableQuantifierStyleOverrides', {
  /** In pixels. */
  width: bound.real(),
  /** In pixels. */
  height: bound.real(),
  /** The space for each number, as a fraction of the control: 0.3 shows about three numbers. */
  viewportFraction: bound.real(),
  scrollDirection: bound.oneOf(axis)(),
  backgroundColor: bound.oneOf(color)(),
  boxShadow: nested(BoxShadowOverrides)(),
  /** The radius of the corners, in pixels. */
  borderRadius: bound.real(),
  /** The space to the left and right of the numbers, in pixels. */
  horizontalPadding: bound.real(),
  /** The colour of the numbers that are not selected. */
  colorText: bound.oneOf(color)(),
  /** The opacity of the numbers that are not selected, from 0 to 1. */
  opacity: bound.real(),
  /** The colour of the selected number while the control is disabled. */
  fontColorDisabled: bound.oneOf(color)(),
  /** The colour of the selected number. */
  fontColorEnabled: bound.oneOf(color)(),
  fontFamily: bound.text(),
  /** From "w100" to "w900". */
  fontWeight: bound.text(),
  /** In pixels. */
  fontSize: bound.real(),
  /** In pixels. */
  lineHeight: bound.real(),
  textAlign: bound.oneOf(textAlign)(),
});

export const ScrollableQuantifierDefinition = record('ScrollableQuantifierDefinition', {
  ...header,
  /** The initial number. Default: `minCount`. */
  initialCount: amount(),
  /** The highest number. */
  maxCount: amount(10),
  /** The lowest number. */
  minCount: amount(0),
  /** If true, shoppers can't change the number. */
  disabled: bound.boolean(false),
  /** The action that runs when another number is selected. The backend receives the number as `value`. */
  onChanged: action(),
  styleOverrides: nested(ScrollableQuantifierStyleOverrides)(),
});

export const QuantityDefinition = record('QuantityDefinition', {
  ...header,
  ...pickerFields,
  size: bound.oneOf(smallOrMedium)('small'),
  /** The initial amount. */
  initialValue: amount(0),
  /** Has no effect. */
  suggestValue: amount(),
  /** Runs `onWarning` instead of showing the `warningMessage`. */
  eventOnWarning: bound.boolean(false),
  /**
   * The action that runs on every change of the amount if `eventOnWarning` is true. The backend receives
   * `warningMessage`, which is empty for an amount below the `warningValue`.
   */
  onWarning: action(),
  /** Lets shoppers select more than `end`. */
  allowOverflow: bound.boolean(false),
  /**
   * How long to wait after the last tap before `onChanged` runs, in milliseconds. Other requests of the page already
   * contain the new amount during this time.
   */
  debounceMs: bound.integer(1000),
  /**
   * Disables the minus button. To keep the amount above 0, set this to true while the lowest amount is selected: see
   * the example "Never 0".
   */
  minusDisabled: bound.boolean(false),
  /** Disables the plus button. */
  plusDisabled: bound.boolean(false),
});

export const QuantityAddDefinition = record('QuantityAddDefinition', {
  ...header,
  ...quantityAddFields,
  /** The highest amount that shoppers can select. */
  end: amount(5),
  /** The text of the button if the cart doesn't contain the product yet. */
  addButtonText: bound.text('Add'),
  /** The text of the button if the cart already contains the product, but not in the selected amount. */
  updateButtonText: bound.text('Update'),
  /** Shows the `suggestValue` even if the cart already contains the product. */
  forceSuggested: bound.boolean(false),
});
