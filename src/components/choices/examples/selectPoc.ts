import { type Examples, node } from '../../../../sample-backend/nodes';

const point = (id: string, poc: string, subText?: string) => node('poc', { id, poc, subText });

export const about = 'Where the order goes: the chosen delivery point, and all others when it is tapped.';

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
  'Only one': node('selectPoc', { title: 'Where?', children: [point('1', 'Harbour Street 12')] }, 'only'),
};
