import { type Examples, node, note, text } from '../../../../sample-backend/nodes';

const children = ['Cola', 'Coffee', 'Cookies'].map((name) => text(name));

export const about = 'A list among other parts of a scroll view.';

export const examples: Examples = {
  'A list among the parts of a scroll view': node('customScrollView', {
    children: [note('Drinks'), node('sliverList', { extendList: false, children }), note('Snacks')],
  }),
  'With paddings of its own': node('sliverList', {
    topPadding: 0,
    horizontalPadding: 32,
    extendList: false,
    children,
  }),
  '"extendList" leaves room below, so that a thumb reaches the last row': node('sliverList', { children }),
};
