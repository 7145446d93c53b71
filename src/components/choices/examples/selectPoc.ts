/*
 * Builds two samples of the selector, one with several points to choose from and one with a single
 * point.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/**
 * `subText` is undefined if it is left out, as for 'Hill Road 3'.
 */
const point = (id: string, poc: string, subText?: string) => node('poc', { id, poc, subText });

export const about = 'The selected delivery address, store or account. A tap opens a list of all of them.';

export const examples: Examples = {
  'One of three': node(
    'selectPoc',
    {
      title: 'Where shall we deliver?',
      selectedIndex: 0,
      children: [
        point('1', 'Harbour Street 12', 'Home'),
        point('2', 'Corner Shop at the Old Market', 'Work'),
        point('3', 'Hill Road 3'),
      ],
    },
    'point',
  ),
  'Only one address': node('selectPoc', { title: 'Where?', children: [point('1', 'Harbour Street 12')] }, 'only'),
};
