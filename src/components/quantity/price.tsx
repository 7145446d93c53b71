import { useMemo, useSyncExternalStore } from 'react';
import { resolveColorName } from '../../design/colors';
import { PriceStyle } from '../../design/styles/commerce';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound, parametersOf } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { bindable, bindableList } from '../../engine/nodes/reactive';
import type { Settled } from '../../engine/nodes/settle';
import { present, real, required, text } from '../../records/kinds';
import { type Of, record } from '../../records/record';
import { PressArea } from '../buttons/Pressable';
import { Text } from '../text/Text';
import css from './price.module.css';
import { useAround } from './useModel';

const PriceValueDefinition = record('PriceValueDefinition', {
  price: required(text()),
  priceColor: text(),
  priceColorDiscount: text(),
  originalPrice: text(),
  originalPriceColor: text(),
});

const PriceRangeDefinition = record('PriceRangeDefinition', {
  start: required(real()),
  end: required(real()),
  price: required(parametersOf(PriceValueDefinition)()),
});

const priceValue = bindable(parametersOf(PriceValueDefinition));

const PriceDefinition = record('PriceDefinition', {
  ...header,
  label: bound.text(),
  defaultPrice: present(priceValue()),
  bestPrice: priceValue(),
  priceRange: bindableList(parametersOf(PriceRangeDefinition))([]),
  semanticLabel: bound.text(),
});

/** What a product costs. In a "productProvider" it is the price for as many as the shopper wants. */
export const price = component(PriceDefinition, (properties, self) => {
  const style = useStyle(PriceStyle);
  const { product } = useAround();
  const priceFor = useMemo(() => pricesIn(properties), [properties]);
  const value = useSyncExternalStore(product?.subscribe ?? never, () => priceFor(product?.quantity));
  if (!value) return null;
  const { price, originalPrice, ...colors } = value;
  const isReduced = originalPrice !== undefined;
  const { label, semanticLabel } = properties;
  const now = (
    <Line
      text={price}
      color={
        isReduced
          ? (resolveColorName(colors.priceColorDiscount) ?? style.priceColorDiscount)
          : (resolveColorName(colors.priceColor) ?? style.priceColor)
      }
      testId={self.part('price')}
    />
  );
  const before = isReduced && (
    <Line
      text={originalPrice}
      color={resolveColorName(colors.originalPriceColor) ?? style.originalPriceColor}
      isStruck
      testId={self.part('original_price')}
    />
  );
  return (
    <PressArea className={css.price} label={semanticLabel} testId={self.root['data-testid']}>
      {label && <Line text={label} color="qx-color-interface-label-primary" testId={self.part('label')} />}
      {style.columnFormat ? (
        <>
          {now}
          {before}
        </>
      ) : (
        <div className={css.line}>
          {before}
          {now}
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

type Price = Of<typeof PriceValueDefinition>;

/** The first tier that has the amount counts. None at all have the best price, which is the one to advertise. */
function pricesIn(
  properties: Settled<Of<typeof PriceDefinition>>,
): (quantity: number | undefined) => Price | undefined {
  const { defaultPrice: usual, bestPrice: best = usual, priceRange: tiers } = properties;
  return (quantity) => {
    if (quantity === undefined) return usual;
    if (quantity === 0) return best;
    return tiers.find(({ start, end }) => start <= quantity && quantity <= end)?.price ?? usual;
  };
}

/** Outside a product there is one price for all amounts. */
function never(): () => void {
  return () => {};
}
