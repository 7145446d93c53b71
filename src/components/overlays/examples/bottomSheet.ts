/*
 * Supplies sample nodes for a tray that is declared in the page and for trays that arrive through
 * a button's action. For the second kind, `alert` builds the content, packs it into a payload and
 * hangs that on the button.
 */
import {
  column,
  type Examples,
  heading,
  node,
  openPageAction,
  text,
  verticalSpace,
} from '../../../../sample-backend/nodes';

const close = openPageAction('action:close_page');

/**
 * Returns a button that opens a tray on top of the page. The tray isn't part of the page: the action of the button
 * contains it.
 */
const alert = (type: string, words: string, more: object = {}) => {
  const content = column([
    heading(words),
    verticalSpace(8),
    text('It came as a message, and not with the page.'),
    verticalSpace(24),
    node('button', { text: 'Good', shrinkWrapText: false, onTap: close }),
  ]);
  // The whole tray travels as one string inside the action's parameters. The kind of tray is
  // called `type` here, but `trayType` in a page. `more` comes last, so it could replace `type` or
  // `content`.
  const alertPayload = JSON.stringify({ type: 'bottomSheet', data: { type, content, ...more } });
  const onTap = { type: 'get', url: 'action:show_custom_alert', parameters: { alertPayload } };
  // The last argument differs between the buttons only as long as no two alerts use the same type.
  return node('button', { text: words, variant: 'secondary', onTap }, `alert ${type}`);
};

export const about = 'The tray of older documents. Use "tray" in new ones.';

export const examples: Examples = {
  'In a page, the same as "tray"': node('bottomSheet', {
    trayType: 'pulldown',
    child: node('listItem', { text: 'More', trailingIcon: { iconName: 'chevron_up' }, last: true }),
    content: text('A little more.'),
  }),
  'As an alert on top of the page': [
    alert('pulldown', 'Pull me down'),
    alert('closable', 'Close me'),
    alert('fixedHeader', 'Read my head', { headerWidget: heading('News') }),
    alert('criticalityHigh', 'Answer me', { avoidCloseByNavigation: true }),
    alert('static', 'Half as high as the screen', { screenFraction: 0.45 }),
    alert('top', 'Leave the page alone', { modal: false }),
  ],
};
