import { component } from '../../engine/nodes/component';
import { TopNavigationDefinition } from './definitions';
import { olderBar, TopNavigation } from './topNavigation';

/** A top navigation without a shadow. */
export const appBar = component(
  TopNavigationDefinition,
  (bar, self) => <TopNavigation bar={bar} self={self} isFlat />,
  { older: olderBar, padding: 'no' },
);
