import { type Answer, type Call, changesIn } from './call';
import { cartOf, giftsIn, keepCount } from './cart';
import { findGift, gifts, pointsGathered, pointsOf } from './catalogue';
import { now } from './clock';
import { column, expanded, gap, node, note, type PageNode, row, space, text } from './nodes';
import { pointsLeft } from './orders';
import { list, picture, section, topBar } from './parts';

/** What the shopper gets for points. The pickers keep to the budget, and the backend looks once more. */
export function giftsPage(call: Call) {
  const cart = cartOf(call);
  const amount = (field: string) => ({
    field,
    replace: field,
    provider: 'productsProvider',
    widgetAttribute: 'text',
    fieldType: 'int',
  });
  const rows = gifts.map(({ id, name, points }) =>
    node('productProvider', {
      initialValues: { points, quantity: cart.get(id) ?? 0 },
      child: row(
        [
          picture(call, id, 48),
          gap(8),
          expanded(column([text(name, { fontWeight: 'qx-font-weight-semibold' }), note(`${points} points`)])),
          node('container', {
            width: 132,
            child: node(
              'quantity',
              {
                identifier: id,
                semanticLabel: name,
                initialValue: cart.get(id) ?? 0,
                end: 9,
                onChanged: { type: 'post', url: `${call.origin}/api/gifts`, queue: 'gifts' },
              },
              id,
            ),
          }),
        ],
        { padding: 'qx-space-4' },
      ),
    }),
  );
  return {
    type: 'page',
    appBar: topBar('Gifts for your points', []),
    productsProviderData: { enablePoints: true, maxPoints: pointsLeft(call) },
    body: [
      column(
        [
          node('textViewTemplate', {
            text: 'You spend {{points}} of your {{maxPoints}} points',
            align: 'start',
            bold: true,
            provideValues: ['points', 'maxPoints'].map(amount),
          }),
          space(16),
          list(rows),
          space(28),
          section('How you gathered them', gathered(call)),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
  };
}

/** The points of the last months, as a chart. */
function gathered({ language }: Call): PageNode {
  const { format } = new Intl.DateTimeFormat(language, { month: 'short', timeZone: 'UTC' });
  const today = now();
  const groups = pointsGathered.map((points, index) => {
    const month = today.getMonth() - (pointsGathered.length - 1 - index);
    const xAxisLabel = format(Date.UTC(today.getFullYear(), month));
    return { xAxisLabel, value: points, valueLabel: String(points), color: 'qx-color-brand-primary-basis' };
  });
  return node('card', {
    bottomPadding: 0,
    child: node('barChart', { yAxisLabel: 'off', xAxisGridLine: 'off', legend: 'off', groups }, 'gathered'),
  });
}

/** POST /api/gifts: so many of a gift. Whoever wants more than the points allow keeps what was there. */
export function changeGifts(call: Call): Answer {
  for (const { identifier = '', quantity } of changesIn(call)) {
    const count = Number(quantity);
    const chosen = giftsIn(new Map([...cartOf(call), [identifier, count]]));
    if (!findGift(identifier) || !Number.isInteger(count) || count < 0 || pointsOf(chosen) > pointsLeft(call)) {
      return { responseCode: 409, action: { message: 'Your points are not enough for that.' } };
    }
    keepCount(call, identifier, count);
  }
  return { action: {} };
}
