/*
 * Builds a full scope from newly constructed stores and callbacks that do nothing or throw, so
 * that a page can be drawn without an app around it.
 */
import { InputValues } from '../engine/actions/inputValues';
import { UnsentChanges } from '../engine/actions/unsentChanges';
import { Memory } from '../engine/nodes/memory';
import type { NodeScope } from '../engine/nodes/scope';
import { lonelyGround } from '../engine/overlays/testing';
import { PageForm } from '../engine/pages/form';
import { ContextDataStore } from '../engine/state/contextData';
import { Timeline } from '../engine/state/timeline';
import { createRegistry } from './registry';

/** The surroundings of a page that is drawn by itself, for tests and measurements. */
export function lonelyScope(parts: Partial<NodeScope>): NodeScope {
  // `parts` is spread last, so its entries replace these defaults; a key that is present but
  // undefined also does.
  return {
    components: createRegistry(),
    states: new ContextDataStore(),
    timeline: new Timeline(),
    templates: [],
    inputValues: new InputValues(),
    form: new PageForm(),
    memory: new Memory(),
    unsentChanges: new UnsentChanges(),
    run: () => {},
    // Returns a function that does nothing, so callers can still call the result.
    observe: () => () => {},
    cover: () => lonelyGround,
    ground: lonelyGround,
    adopt() {
      throw new Error('Only pages take in nodes.');
    },
    openPage() {
      throw new Error('Only pages open others.');
    },
    report: () => {},
    ...parts,
  };
}
