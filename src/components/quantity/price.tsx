import { useMemo, useSyncExternalStore } from 'react';
import { findColorTokenByAnyName } from '../../design/colors';
import { PriceStyle } from '../../design/styles/commerce';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound, parametersOfChildNode } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { bindable, bindableList } from '../../engine/nodes/reactiveValue';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { real, required, requiredOrNull, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { Text } from '../text/Text';
import css from './price.module.css';
import { useSurroundingProductAndList } from './usePickerModel';

/** The parameters of a "priceValue" node. */
const PriceValueDefinition = record('PriceValueDefinition', {
  /** The price as shoppers read it, such as "$4.49". */
  price: required(text()),
  /** The colour of the price, unless there is an `originalPrice`. */
  priceColor: text(),
  /** The colour of the price if there is an `originalPrice`. */
  priceColorDiscount: text(),
  /** The price before a discount. It is crossed out. */
  originalPrice: text(),
  originalPriceColor: text(),
});

/** A price that applies to a range of amounts: the parameters of a "priceRange" node. */
const PriceRangeDefinition = record('PriceRangeDefinition', {
  /** The lowest amount to which this price applies. */
  start: required(real()),
  /** The highest amount to which this price applies. */
  end: required(real()),
  /** The price: a node of the type "priceValue". */
  price: required(parametersOfChildNode(PriceValueDefinition)()),
});

const priceValue = bindable(parametersOfChildNode(PriceValueDefinition));

const PriceDefinition = record('PriceDefinition', {
  ...header,
  /** A text above the price. */
  label: bound.text(),
  /**
   * The price for amounts outside every `priceRange`: a node of the type "priceValue". If null, no price is shown for
   * these amounts.
   */
  defaultPrice: requiredOrNull(priceValue()),
  /** The price to show while the amount is 0, such as "from $3.49". Only used inside a "productProvider". */
  bestPrice: priceValue(),
  /**
   * Prices that depend on the selected amount, such as one price for 1 to 9 pieces and another one for 10 to 99. Only
   * used inside a "productProvider".
   */
  priceRange: bindableList(parametersOfChildNode(PriceRangeDefinition))([]),
  /** The text for screen readers. Default: the prices. */
  semanticLabel: bound.text(),
});

/** The price of a product. Inside a "productProvider" it depends on the selected amount. */
export const price = component(PriceDefinition, (properties, self) => {
  const style = useStyle(PriceStyle);
  const { product } = useSurroundingProductAndList();
  const priceFor = useMemo(() => createPriceLookup(properties), [properties]);
  const value = useSyncExternalStore(product?.subscribe ?? subscribeToNothing, () => priceFor(product?.shownQuantity));
  if (!value) return null;
  const { price, originalPrice, ...colors } = value;
  const isReduced = originalPrice !== undefined;
  const priceColor = isReduced
    ? (findColorTokenByAnyName(colors.priceColorDiscount) ?? style.priceColorDiscount)
    : (findColorTokenByAnyName(colors.priceColor) ?? style.priceColor);
  const { label, semanticLabel } = properties;
  const currentPrice = <Line text={price} color={priceColor} testId={self.partName('price')} />;
  const previousPrice = isReduced && (
    <Line
      text={originalPrice}
      color={findColorTokenByAnyName(colors.originalPriceColor) ?? style.originalPriceColor}
      isStruck
      testId={self.partName('original_price')}
    />
  );
  return (
    <PressArea className={css.price} label={semanticLabel} testId={self.root['data-testid']}>
      {label && <Line text={label} color="qx-color-interface-label-primary" testId={self.partName('label')} />}
      {style.columnFormat ? (
        <>
          {currentPrice}
          {previousPrice}
        </>
      ) : (
        <div className={css.line}>
          {previousPrice}
          {currentPrice}
        </div>
      )}
    </PressArea>
  );
});

interface LineProps {
  readonly text: string;
  readonly color: ColorToken;
  readonly isStruck?: boolean;
  readonly testId: string | undefined;
}

function Line({ text, color, isStruck, testId }: LineProps) {
  return (
    <Text
      color={color}
      fontWeight="qx-font-weight-semibold"
      decorations={isStruck ? ['lineThrough'] : undefined}
      testId={testId}
    >
      {text}
    </Text>
  );
}

type Price = RecordOf<typeof PriceValueDefinition>;

/**
 * Returns a function that finds the price for a quantity: for 0 the best price, such as "from $3.49", otherwise the
 * price of the first range that contains the quantity.
 */
function createPriceLookup(
  properties: Resolved<RecordOf<typeof PriceDefinition>>,
): (quantity: number | undefined) => Price | undefined {
  const { defaultPrice, bestPrice = defaultPrice, priceRange } = properties;
  return (quantity) => {
    if (quantity === undefined) return defaultPrice;
    if (quantity === 0) return bestPrice;
    const range = priceRange.find(({ start, end }) => start <= quantity && quantity <= end);
    return range?.price ?? defaultPrice;
  };
}

/**
 * The `subscribe` function for products outside a "productProvider". Their price never changes, so there is nothing to
 * subscribe to.
 */
function subscribeToNothing(): () => void {
  return () => {};
}
