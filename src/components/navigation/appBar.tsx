import { component } from '../../engine/nodes/component';
import { TopNavigationDefinition } from './definitions';
import { olderBar, TopNavigation } from './topNavigation';

/** An "appBar" is a top navigation that never stands out from the page. */
export const appBar = component(
  TopNavigationDefinition,
  (bar, self) => <TopNavigation bar={bar} self={self} isFlat />,
  { older: olderBar, padding: 'no' },
);
