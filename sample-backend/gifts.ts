import { findOrderLinesOfGifts, loadCart, storeCount } from './cart';
import { findGift, type Gift, gifts, pointsPerMonth, pointsSpentOn } from './catalogue';
import { currentOrSimulatedTime } from './clock';
import {
  column,
  expanded,
  horizontalSpace,
  node,
  note,
  type PageDocument,
  type PageNode,
  row,
  text,
  verticalSpace,
} from './nodes';
import { calculatePointsLeftAfterOrders } from './orders';
import { listCard, picture, section, topBar } from './parts';
import { type ShopRequest, type ShopResponse, splitQueuedChanges } from './shopRequest';

/**
 * The page on which shoppers choose gifts for their loyalty points. The app limits the choice to the available points,
 * and the backend checks the limit again.
 */
export function loyaltyGiftsPage(request: ShopRequest): PageDocument {
  const numberFromProvider = (field: string) => ({
    field,
    replace: field,
    provider: 'productsProvider',
    widgetAttribute: 'text',
    fieldType: 'int',
  });
  return {
    type: 'page',
    appBar: topBar('Gifts for your points', []),
    productsProviderData: { enablePoints: true, maxPoints: calculatePointsLeftAfterOrders(request) },
    body: [
      column(
        [
          node('textViewTemplate', {
            text: 'You spend {{points}} of your {{maxPoints}} points',
            align: 'start',
            bold: true,
            provideValues: ['points', 'maxPoints'].map(numberFromProvider),
          }),
          verticalSpace(16),
          listCard(gifts.map((gift) => giftRow(request, gift))),
          verticalSpace(28),
          section('How you gathered them', pointsChart(request)),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
  };
}

function giftRow(request: ShopRequest, { id, name, points }: Gift): PageNode {
  const count = loadCart(request).get(id) ?? 0;
  const countPicker = node(
    'quantity',
    {
      identifier: id,
      semanticLabel: name,
      initialValue: count,
      end: 9,
      onChanged: { type: 'post', url: `${request.baseUrl}/api/gifts`, queue: 'gifts' },
    },
    id,
  );
  const content = [
    picture(request, id, 48),
    horizontalSpace(8),
    expanded(column([text(name, { fontWeight: 'qx-font-weight-semibold' }), note(`${points} points`)])),
    node('container', { width: 132, child: countPicker }),
  ];
  return node('productProvider', {
    initialValues: { points, quantity: count },
    child: row(content, { padding: 'qx-space-4' }),
  });
}

/** A bar chart of the points that the shopper has collected in the last months. */
function pointsChart({ language }: ShopRequest): PageNode {
  const { format } = new Intl.DateTimeFormat(language, { month: 'short', timeZone: 'UTC' });
  const today = currentOrSimulatedTime();
  const groups = pointsPerMonth.map((points, index) => {
    const monthsAgo = pointsPerMonth.length - 1 - index;
    const xAxisLabel = format(Date.UTC(today.getFullYear(), today.getMonth() - monthsAgo));
    return { xAxisLabel, value: points, valueLabel: String(points), color: 'qx-color-brand-primary-basis' };
  });
  return node('card', {
    bottomPadding: 0,
    child: node('barChart', { yAxisLabel: 'off', xAxisGridLine: 'off', legend: 'off', groups }, 'gathered'),
  });
}

/**
 * POST /api/gifts: sets how many pieces of a gift are in the cart. A change for which the points aren't enough is
 * refused, together with all later changes in the same request.
 */
export function setGiftCountsIfPointsSuffice(request: ShopRequest): ShopResponse {
  const refusal = { responseCode: 409, action: { message: 'Your points are not enough for that.' } };
  for (const { identifier = '', quantity } of splitQueuedChanges(request)) {
    const count = Number(quantity);
    // The app never sends invalid changes, so their refusal needs no message of its own.
    if (!isValidGiftCount(identifier, count)) return refusal;
    const giftsAfterChange = findOrderLinesOfGifts(new Map([...loadCart(request), [identifier, count]]));
    if (pointsSpentOn(giftsAfterChange) > calculatePointsLeftAfterOrders(request)) return refusal;
    storeCount(request, identifier, count);
  }
  return { action: {} };
}

function isValidGiftCount(giftId: string, count: number): boolean {
  return findGift(giftId) !== undefined && Number.isInteger(count) && count >= 0;
}
