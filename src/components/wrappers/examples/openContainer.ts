/*
 * Sample boxes that carry both their closed look and the page behind it. The first can be opened,
 * the second can't.
 */
import { column, type Examples, node, openPageAction, panel, text } from '../../../../sample-backend/nodes';

export const about = 'A box that opens a page when it is tapped. The page is part of the document.';

/**
 * The opened page brings its own button with `action:close_page`, so the shopper can leave it from
 * its content. The second box still has an `openChild`, though an empty page, because the
 * definition requires one even if `tappable` is false. Its elevation of 0 replaces the default of
 * 1, and `fadeThrough` replaces `fade`.
 */
export const examples: Examples = {
  'Opens a page': node(
    'openContainer',
    {
      closedColor: 'qx-custom-component-surface',
      closedElevation: 2,
      closedChild: panel('Offer of the week', 'Three for the price of two'),
      openChild: node('page', {
        body: [
          column(
            [
              node('image', { path: '/api/pictures/banner_cold_drinks.svg', aspectRatio: 'rectangle2', fill: 'fill' }),
              node('title', {
                text: 'Offer of the week',
                size: 'h3',
                paddingTop: 'qx-space-4',
                paddingBottom: 'qx-space-2',
              }),
              text('Take three bottles of sparkling water and pay for two. Until Sunday.', {
                paddingBottom: 'qx-space-6',
              }),
              node('button', { text: 'Close', shrinkWrapText: false, onTap: openPageAction('action:close_page') }),
            ],
            { padding: 'qx-space-4' },
          ),
        ],
      }),
    },
    'offer',
  ),
  "Doesn't react to taps": node('openContainer', {
    tappable: false,
    closedElevation: 0,
    transitionType: 'fadeThrough',
    closedChild: panel('Offer of next week', 'Come back on Monday'),
    openChild: node('page'),
  }),
};
