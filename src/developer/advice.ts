import { PaddingDefinition } from '../components/layout/padding';
import { createRegistryWithFirstPageLoaded } from '../components/registry';
import { findIcon } from '../design/icons';
import { ThemeDocument } from '../design/themeDocument';
import { ActionResponse } from '../engine/actions/response';
import { isAppActionUrl } from '../engine/actions/roles';
import type { ComponentType } from '../engine/nodes/componentRegistry';
import { type OlderForm, readMergedWithOlderForm } from '../engine/nodes/readMergedWithOlderForm';
import { containsValueEqualToText } from '../engine/nodes/templates';
import { hasKnownNodeOrEmptyBody, PageScaffold, readPageOrSingleNode } from '../engine/pages/pageScaffold';
import { assignments } from '../engine/state/operators';
import { AppConfiguration } from '../network/configuration';
import type { Exchange } from '../network/dependencies';
import { licensesPath } from '../network/routes';
import { requiredRouteKeys } from '../network/specialRoutes';
import { isMap, type JsonMap, map } from '../records/codecs';
import { ReadError } from '../records/errors';
import { type Fields, type RecordType, recordTypeOf } from '../records/record';
import { deepEqual, parseJsonOrThrow } from '../records/values';
import { findActionMistakes } from './adviceOnActions';
import { describeTextCountedAsFalse, type StateEntries } from './adviceOnBooleans';
import {
  describeNode,
  describeNodesWithSameValue,
  groupNodesShownTogether,
  warnAboutDuplicateFormIds,
} from './adviceOnNames';
import {
  findImpossibleAmounts,
  findNonNumericOperands,
  findTooFrequentPolling,
  isCalculation,
  warnUnlessOperandIsNumber,
} from './adviceOnNumbers';
import { findOperationMistakes } from './adviceOnOperations';
import { findThemeMistakes } from './adviceOnThemes';
import { describeInvalidUtf8, explainUnreadableResponse, quoteShortened } from './adviceOnUnreadableResponses';

/** Parameters that every component accepts. */
const paddingKeys = ['padding', 'paddingTop', 'paddingBottom', 'paddingLeft', 'paddingRight'];
const keysOfAllComponents = ['context', 'nodeId', 'stateObservers', ...paddingKeys];
/** The keys that have a meaning in a node itself. All others belong in its parameters. */
const nodeKeys = ['type', 'key', 'uniqueKey', 'scrollKey', 'parameters', 'template', 'enableTemplates'];
/**
 * An element with one of these properties may be less high than the screen, and so may everything inside it. The last
 * two are in the list because the place of their content on the page isn't known yet.
 */
const heightLimitingKeys = ['height', 'constraints', 'aspectRatio', 'bottom', 'targetNodeId', 'payloadTemplates'];
/** Properties of responses and actions that open a page. */
const keysWithRoutes = ['goTo', 'openPageSuccess', 'openPageFail', 'openPageUnsure', 'openPageFinish'];

/**
 * Finds everything in a backend's responses that has no effect, such as a property in the wrong place or an unknown
 * name. The messages quote the response, so they must only appear in the console of the developer's own machine.
 */
export class ResponseChecker {
  private readonly components = createRegistryWithFirstPageLoaded();
  /** The states in all responses so far, by their ids. Each state has the initial values of its entries. */
  private readonly states = new Map<unknown, Map<unknown, unknown>>();
  /**
   * The ids of states that were changed by a response which also contained a page. The pages that have these states may
   * not be open yet.
   */
  private readonly sharedStates = new Set<unknown>();
  /** The entries of states that pages use in calculations, such as "cart.total". */
  private readonly calculatedEntries = new Set<string>();
  private readonly nodeIds = new Set<unknown>();
  /**
   * Descriptions of the nodes that share a "nodeId", by this id. If several pages use the id, the latest one counts.
   */
  private readonly duplicateNodeIds = new Map<unknown, string>();
  /** The paths of all known routes. Empty until there is a configuration. */
  private routes: ReadonlySet<unknown> = new Set();
  /** Objects with a "type" that are not nodes, but belong to the properties of one. */
  private readonly nestedRecords = new WeakSet<object>();
  /** The "parameters" objects of all nodes in the responses so far. */
  private readonly nodeParameters = new WeakSet<object>();

  /**
   * Returns a message for each mistake in a response. `knownRoutes` are the routes that the app has stored before.
   * `hasPageBelow` means that the shopper can go back from this page, so it needs a back button.
   */
  async checkNextResponse(
    response: JsonMap,
    knownRoutes: readonly JsonMap[] = [],
    hasPageBelow = false,
  ): Promise<readonly string[]> {
    this.rememberNodeIdsAndStates(response);
    const { action, render } = response;
    const { save, ...otherActions } = isMap(action) ? action : {};
    const newRoutes = mapsInList(isMap(save) && save.routes);
    this.routes = new Set([...this.routes, ...[...knownRoutes, ...newRoutes].map(({ path }) => path)]);
    const responseMistakes = this.findUnknownOrInvalidProperties(
      ActionResponse as never,
      { ...response, action: otherActions, render: null },
      'the response',
    );
    const configurationMistakes = isMap(save) ? this.checkConfiguration(save) : [];
    const updates = mapsInList(otherActions.partialUpdates);
    const partialUpdates = this.withoutNodeUpdatesOfOtherPages(updates);
    const reactions = this.withoutChangesOfOtherPages(mapsInList(otherActions.reactions), Boolean(render));
    const nodeMistakes = await this.checkRecursively([{ ...otherActions, reactions, partialUpdates }, save, render]);
    this.forgetRemovedNodeIds(updates);
    const pageMistakes = this.findEmptyOrInvalidPages(render);
    const hiddenBackButtons = hasPageBelow ? mapsInList(render).flatMap(findHiddenBackButton) : [];
    return [
      ...new Set([
        ...responseMistakes,
        ...configurationMistakes,
        ...pageMistakes,
        ...hiddenBackButtons,
        ...nodeMistakes,
      ]),
    ];
  }

  private checkConfiguration(configuration: JsonMap): readonly string[] {
    const themeMistakes = mapsInList(configuration.themes).flatMap((theme) => [
      ...findThemeMistakes(theme),
      ...this.findUnknownOrInvalidProperties(ThemeDocument as never, theme, `theme "${theme.name}"`),
    ]);
    return [
      ...this.findUnknownOrInvalidProperties(AppConfiguration as never, configuration, '"save"'),
      ...requiredRouteKeys.flatMap((key) => this.checkRouteExists(configuration[key])),
      ...themeMistakes,
    ];
  }

  /**
   * Leaves out changes to the states of other pages. A response with a page can also change states that this page
   * doesn't have, for example the cart of a page that opens later.
   */
  private withoutChangesOfOtherPages(changes: readonly JsonMap[], hasPage: boolean): readonly JsonMap[] {
    if (hasPage) for (const { targetId } of changes) this.sharedStates.add(numberToText(targetId));
    return changes.filter(({ targetId, path }) => {
      const state = this.findState({ id: targetId });
      if (!state) return !this.sharedStates.has(numberToText(targetId));
      return !hasPage || state.has(numberToText(path));
    });
  }

  /**
   * Leaves out updates that are meant for other pages. A response can contain updates for several pages: if some of the
   * nodes to replace are known, the unknown ones are on another page.
   */
  private withoutNodeUpdatesOfOtherPages(updates: readonly JsonMap[]): readonly JsonMap[] {
    const hasNode = (update: JsonMap) => this.nodeIds.has(targetNodeIdOf(update));
    if (!updates.some(hasNode)) return updates;
    return updates.filter((update) => hasNode(update) || !targetNodeIdOf(update));
  }

  /**
   * Remembers the ids and states in a response. The new node of an update often has the same id as the node that it
   * replaces. That doesn't prove that the page has such a node, so this id is not remembered.
   */
  private rememberNodeIdsAndStates(value: unknown, replacedNodeId?: unknown): void {
    if (typeof value !== 'object' || value === null) return;
    const updatedNodeId = isMap(value) && value.widget ? targetNodeIdOf(value) : undefined;
    if (isMap(value)) {
      const nodeId = numberToText(value.nodeId);
      if (nodeId !== undefined && nodeId !== replacedNodeId && nodeId !== updatedNodeId) this.nodeIds.add(nodeId);
      if (value.type === 'page') this.rememberDuplicateNodeIds(groupNodesShownTogether(value).flat());
      this.rememberState(value);
    }
    for (const inner of Object.values(value)) this.rememberNodeIdsAndStates(inner, updatedNodeId ?? replacedNodeId);
  }

  /** Remembers the entries of a state. Objects without "contextData" are not states. */
  private rememberState({ id, contextData }: JsonMap): void {
    if (!Array.isArray(contextData)) return;
    const stateId = numberToText(id);
    const entries = this.states.get(stateId) ?? new Map();
    for (const entry of contextData) if (isMap(entry)) entries.set(numberToText(entry.path), entry.value);
    this.states.set(stateId, entries);
  }

  private findEmptyOrInvalidPages(render: unknown): readonly string[] {
    const documents = mapsInList(render);
    const pages = documents.filter(({ type }) => type === 'page');
    // The app only draws the first document.
    const [drawnDocument] = documents;
    return [
      ...(drawnDocument ? this.explainEmptyPage(drawnDocument) : []),
      ...pages.flatMap((page) => this.findUnknownOrInvalidProperties(PageScaffold as never, page, 'the page')),
      ...pages.flatMap(({ body }) =>
        body === null ? ['The "body" is null, so the page is empty. Send an array of nodes.'] : [],
      ),
      ...pages.flatMap(groupNodesShownTogether).flatMap(warnAboutDuplicateFormIds),
    ];
  }

  /** Explains why a page has nothing to show. The app itself only reports that the page is empty. */
  private explainEmptyPage(document: JsonMap): readonly string[] {
    if (hasKnownNodeOrEmptyBody(document, this.components)) return [];
    const reasons: unknown[] = [];
    const page = readPageOrSingleNode(document, (error) => reasons.push(error));
    const unknown = page.body.flatMap(({ type }) => (type ? [`There is no component of the type "${type}".`] : []));
    const read = reasons.map((error) => (error instanceof ReadError ? `${error.path}: ${error.message}` : error));
    const all = [...read, ...unknown].join(' ');
    return [`The page has nothing to show. ${all}`.trim()];
  }

  /**
   * Checks the page that an "openContainer" opens. The properties of the page are in the parameters of a node, whose
   * type is ignored.
   */
  private checkPageOfOpenContainer(node: unknown, place: string): readonly string[] {
    return isMap(node) && isMap(node.parameters)
      ? this.findUnknownOrInvalidProperties(PageScaffold as never, node.parameters, place)
      : [];
  }

  /**
   * Forgets the id of a node if an update has replaced the node with one that doesn't have this id, because later
   * updates can't find it.
   */
  private forgetRemovedNodeIds(updates: readonly JsonMap[]): void {
    for (const update of updates) {
      const id = targetNodeIdOf(update);
      if (!containsValueEqualToText([], update.widget, String(id)) && !this.duplicateNodeIds.delete(id))
        this.nodeIds.delete(id);
    }
  }

  private rememberDuplicateNodeIds(nodes: readonly JsonMap[]): void {
    for (const { parameters } of nodes) this.duplicateNodeIds.delete(numberToText((parameters as JsonMap).nodeId));
    for (const [id, names] of describeNodesWithSameValue(nodes, 'nodeId')) this.duplicateNodeIds.set(id, names);
  }

  private async checkRecursively(value: unknown, isHeightLimited = false): Promise<readonly string[]> {
    if (typeof value !== 'object' || value === null) return [];
    const mistakes = isMap(value) ? await this.checkObjectItself(value, isHeightLimited) : [];
    // The parameters of the app's own actions were already checked together with the action.
    const content = isMap(value) && isAppActionUrl(String(value.url)) ? { ...value, parameters: undefined } : value;
    // Skips texts and numbers, because a response may contain millions of them.
    const parts = Object.values(content).filter((part) => typeof part === 'object');
    const limitsHeight = isMap(value) && heightLimitingKeys.some((key) => isGiven(value[key]));
    const mistakesInParts = await Promise.all(
      parts.map((part) => this.checkRecursively(part, isHeightLimited || limitsHeight)),
    );
    return [...mistakes, ...mistakesInParts.flat()];
  }

  /** Checks an object that may be a node, an action, a reaction or an update, but not the objects in it. */
  private async checkObjectItself(value: JsonMap, isHeightLimited: boolean): Promise<readonly string[]> {
    return [
      ...(await this.checkPropertiesOfNode(value)),
      ...(isHeightLimited ? [] : findBoxWithoutHeight(value)),
      ...(await findActionMistakes(value)),
      ...this.describeMissingRoutes(value),
      ...this.checkStateUseOrNodeUpdate(value),
      ...findMissingIcon(value),
      ...findTooFrequentPolling(value),
      ...findOperationMistakes(value),
    ];
  }

  private async checkPropertiesOfNode(node: JsonMap): Promise<readonly string[]> {
    const { type, parameters = {} } = node;
    if (typeof type !== 'string' || !isMap(parameters) || !this.components.has(type)) return [];
    // Actions and some nested properties have a "type", too, but are not nodes.
    if (typeof node.url === 'string' || this.nestedRecords.has(node)) return [];
    this.nodeParameters.add(parameters);
    await this.components.load(type);
    const component = this.components.findLoaded(type);
    if (!component) return [];
    const name = describeNode(node);
    const state = this.findState(parameters.context);
    const mistakes = [
      ...this.findInvalidReactivePaths(parameters),
      ...findImpossibleAmounts(component.definition, parameters, state),
      ...findMissingRadioValue(parameters),
    ];
    // Some components also read properties that are outside the parameters.
    const misplaced = component.readsWholeNode ? [] : Object.keys(node).filter((key) => !nodeKeys.includes(key));
    return [
      ...misplaced.map((key) => `${name}: "${key}" is ignored here. Move it into "parameters".`),
      ...mistakes.map((mistake) => `${name}: ${mistake}`),
      ...(await this.checkParametersOfChosenComponent(component, parameters, name)),
      ...(type === 'openContainer' ? this.checkPageOfOpenContainer(parameters.openChild, `${name}, the page`) : []),
    ];
  }

  /**
   * Checks the parameters of a component that is drawn as another one. For example, an "inputText" with several lines
   * is drawn as an "inputTextArea", which has other properties.
   */
  private async checkParametersOfChosenComponent(
    component: ComponentType,
    parameters: JsonMap,
    name: string,
  ): Promise<readonly string[]> {
    const chooseOther = (given: JsonMap) => component.chooseOtherComponent?.(given, () => {});
    const other = chooseOther(parameters);
    if (!other) return this.findUnknownOrInvalidParameters(component, parameters, name);
    await this.components.load(other.type);
    const drawnComponent = this.components.findLoaded(other.type);
    if (!drawnComponent) return [];
    // Leaves out properties that only decide which component is drawn, such as the number of lines.
    const otherParameters = Object.entries(other.parameters).filter(
      ([key, value]) => parameters[key] === value && !chooseOther({ [key]: value }),
    );
    return this.findUnknownOrInvalidParameters(
      drawnComponent,
      Object.fromEntries(otherParameters),
      `${name}, drawn as "${other.type}"`,
    );
  }

  private findUnknownOrInvalidParameters(
    { definition, older }: ComponentType,
    parameters: JsonMap,
    name: string,
  ): readonly string[] {
    const read = definition.readGiven(parameters, () => {});
    // A parameter that the current format can't read may still have a meaning in an older one.
    const isOlder = (key: string) =>
      older !== undefined &&
      key in older.record.fields &&
      read[key] === undefined &&
      (containsTemplate(parameters[key]) || changesOlderForm(definition, older, parameters, key));
    const ownParameters = Object.entries(parameters).filter(
      ([key]) => !keysOfAllComponents.includes(key) && !isOlder(key),
    );
    const paddings = Object.entries(parameters).filter(
      ([key, value]) => paddingKeys.includes(key) && !definition.fields[key] && Number(value) !== 0,
    );
    return [
      ...this.findUnknownOrInvalidProperties(
        definition,
        Object.fromEntries(ownParameters),
        name,
        this.findState(parameters.context),
      ),
      ...this.findUnknownOrInvalidProperties(PaddingDefinition as never, Object.fromEntries(paddings), name),
    ];
  }

  /** Finds properties that a record doesn't have, and properties whose value has no meaning. */
  private findUnknownOrInvalidProperties(
    record: RecordType<Fields>,
    document: JsonMap,
    place: string,
    state?: StateEntries,
  ): readonly string[] {
    const invalidKeys = new Set<string>();
    const values = record.readGiven(document, (key) => invalidKeys.add(key));
    const haveNoEffect = (keys: readonly string[]) => {
      const ignoredKeys = new Set(keys);
      const others = Object.fromEntries(Object.entries(document).filter(([key]) => !ignoredKeys.has(key)));
      const valuesOfOthers = record.readGiven(others, () => {});
      return deepEqual(values, valuesOfOthers);
    };
    const unknownKeys = Object.keys(document).filter((key) => !record.fields[key]);
    // An unknown property can still have an effect, because it may be another spelling of a known one. A response may
    // contain thousands of them, so all are first tested together.
    const haveAllNoEffect = haveNoEffect(unknownKeys);
    return Object.entries(document).flatMap(([key, value]) => {
      // The app itself reports values that it can't read.
      if (value === null || value === undefined || invalidKeys.has(key)) return [];
      if (!record.fields[key])
        return haveAllNoEffect || haveNoEffect([key]) ? [`${place}: There is no property "${key}".`] : [];
      const mistake = findPropertyMistake(record, key, value, values[key], state);
      if (mistake !== undefined) return [`${place}: ${mistake}`];
      return this.checkPropertiesOfNestedRecords(values[key], value, `${place}, ${key}`);
    });
  }

  private checkPropertiesOfNestedRecords(parsed: unknown, value: unknown, place: string): readonly string[] {
    // If the lists differ in length, some items couldn't be read, and the others have moved up.
    if (Array.isArray(parsed) && Array.isArray(value) && parsed.length === value.length)
      return parsed.flatMap((item, index) => this.checkNestedRecord(item, value[index], `${place} ${index}`));
    return this.checkNestedRecord(parsed, value, place);
  }

  private checkNestedRecord(parsed: unknown, value: unknown, place: string): readonly string[] {
    const table = recordTypeOf(parsed);
    if (!table || !isMap(value) || table.name === 'NodeDefinition') return [];
    this.nestedRecords.add(value);
    // Some nested objects are nodes that only their parent can draw. Like all nodes, they have their properties in
    // "parameters".
    const isNode = isMap(value.parameters) && !table.fields.parameters;
    return this.findUnknownOrInvalidProperties(table, isNode ? (value.parameters as JsonMap) : value, place);
  }

  private findState(context: unknown): StateEntries | undefined {
    return isMap(context) ? this.states.get(numberToText(context.id)) : undefined;
  }

  /**
   * Finds properties that are bound to a state although the node has no state, or to an entry that the state doesn't
   * have.
   */
  private findInvalidReactivePaths({ context, ...properties }: JsonMap): readonly string[] {
    const entries = this.findState(context);
    return Object.entries(properties).flatMap(([key, value]) => {
      if (!isMap(value) || !('reactivePath' in value)) return [];
      if (!context) return `"${key}" has a "reactivePath", but the node has no "context". Add one.`;
      return typeof value.reactivePath !== 'string' || entries?.has(value.reactivePath)
        ? []
        : `"${key}" follows the entry "${value.reactivePath}", but the state has no such entry.`;
    });
  }

  private describeMissingRoutes(value: JsonMap): readonly string[] {
    const { type = 'navigation', url } = value;
    // In the parameters of a node, such as a "webView", the "url" is not a route.
    const opensUrl = type === 'navigation' && !this.nodeParameters.has(value);
    return [opensUrl ? url : undefined, ...keysWithRoutes.map((key) => value[key])].flatMap((page) =>
      this.checkRouteExists(page),
    );
  }

  private checkRouteExists(page: unknown): readonly string[] {
    if (typeof page !== 'string') return [];
    const [path = ''] = page.split(/[?#]/);
    if (/^[\w-]+$/.test(path)) return [`There is no route "${path}". Routes begin with "/".`];
    const isLost = /^\/./.test(path) && path !== licensesPath && this.routes.size > 0 && !this.routes.has(path);
    return isLost ? [`There is no route "${path}". Add it to the "routes" of the configuration.`] : [];
  }

  private checkStateUseOrNodeUpdate(value: JsonMap): readonly string[] {
    const { fromContext, widget } = value;
    if (typeof fromContext === 'string')
      return fromContext.split(',').flatMap((id) => this.checkUseOfState({ targetId: id.trim() }));
    const updateMistakes = isMap(widget) ? this.checkUpdateTargetExistsOnce(widget, targetNodeIdOf(value)) : [];
    return updateMistakes.length > 0 ? updateMistakes : this.checkUseOfState(value);
  }

  private checkUpdateTargetExistsOnce(newNode: JsonMap, nodeId: unknown): readonly string[] {
    if (nodeId === undefined)
      return [`${describeNode(newNode)}: The update has no "targetNodeId". Add the "nodeId" of the node to replace.`];
    // The app itself reports an id that is not a text.
    if (typeof nodeId === 'string' && !this.nodeIds.has(nodeId))
      return [`No node has the "nodeId" "${nodeId}", so the update replaces nothing.`];
    const duplicates = this.duplicateNodeIds.get(nodeId);
    return duplicates ? [`${duplicates} have the same "nodeId" "${nodeId}". Only the last one is replaced.`] : [];
  }

  /** Checks an object that changes, reads or calculates with an entry of a state. */
  private checkUseOfState(reaction: JsonMap): readonly string[] {
    const [id, path] = [reaction.targetId, reaction.path].map(numberToText);
    if (typeof id !== 'string') return [];
    const entries = this.states.get(id);
    if (!entries) return [`No page has had a state with the id "${id}".`];
    if (typeof path !== 'string') return [];
    const { expression } = reaction;
    const value = isMap(expression) ? expression.value : reaction.value;
    const [, operand] = /^\[path:(.*)\]$/.exec(String(value)) ?? [];
    const unknownEntry = [path, operand].find((entry) => entry !== undefined && !entries.has(entry));
    if (unknownEntry !== undefined) return [`The state "${id}" has no entry "${unknownEntry}".`];
    const entryName = `${id}.${path}`;
    if (isMap(expression)) {
      const mistakes = findIneffectiveExpression(expression, path, entries.get(path));
      if (mistakes.length > 0) return mistakes;
      // A page calculates with this entry, so the new value must be a number.
      return this.calculatedEntries.has(entryName) ? warnUnlessOperandIsNumber(`The entry "${path}"`, value) : [];
    }
    if (!isCalculation(reaction)) return [];
    this.calculatedEntries.add(entryName);
    return findNonNumericOperands(reaction, entries);
  }
}

/** Explains what is wrong with the value of a known property. `parsed` is undefined if the value has no meaning. */
function findPropertyMistake(
  record: RecordType<Fields>,
  key: string,
  value: unknown,
  parsed: unknown,
  state?: StateEntries,
): string | undefined {
  if (parsed === undefined)
    return containsTemplate(value) ? undefined : `"${key}" has an invalid value: ${quoteShortened(value)}.`;
  if (isMap(value) && 'reactivePath' in value && record.fields[key]?.codec.structure?.[0] === 'written')
    return `"${key}" can't have a "reactivePath". Only its "value" counts.`;
  if (Array.isArray(value) && value.length > 1 && recordTypeOf(parsed))
    return `"${key}" takes a single node, but has ${value.length}. Only the first is drawn. Put all of them into a "column".`;
  return describeTextCountedAsFalse(record, key, value, state);
}

/** Returns the id of the node that an update replaces. Responses call it "targetNodeId" or "nodeId". */
function targetNodeIdOf({ targetNodeId, nodeId }: JsonMap): unknown {
  return numberToText(targetNodeId ?? nodeId);
}

/** Whether a property has a value. Some backends write null for a property that they could leave out. */
function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null;
}

function mapsInList(list: unknown): readonly JsonMap[] {
  return Array.isArray(list) ? list.filter(isMap) : [];
}

/** Converts numbers to texts, because backends may write names and ids as numbers. */
function numberToText(value: unknown): unknown {
  return typeof value === 'number' ? String(value) : value;
}

/**
 * Finds a group of radio buttons in which none is selected, because no button has the group's value. Skips groups with
 * a single button, because several of these groups can share one value.
 */
function findMissingRadioValue({ radios, groupValue }: JsonMap): readonly string[] {
  // A value that is bound to a state is an object, and not a text. It can change later, so it isn't checked.
  const chosen = numberToText(groupValue);
  if (!Array.isArray(radios) || radios.length < 2 || typeof chosen !== 'string' || chosen === '') return [];
  // The value of a button may come from a template or a state, and isn't known yet.
  const mayHave = (radio: unknown) => !isMap(radio) || containsTemplate(radio) || isMap(radio.value);
  return radios.some((radio) => mayHave(radio) || numberToText(radio.value) === chosen)
    ? []
    : [`"groupValue" is ${quoteShortened(chosen)}, but no radio button has this value, so none is selected.`];
}

/**
 * Finds a "sizedBox" with a width, but without a height. Such a box is as high as the screen, although most developers
 * only want a gap. Skips boxes that are meant to fill the screen.
 */
function findBoxWithoutHeight(node: JsonMap): readonly string[] {
  const { width, height, subtractBottomBar, child } = isMap(node.parameters) ? node.parameters : {};
  const isMeant = subtractBottomBar || (isMap(child) && child.type === 'customScrollView');
  const isHigh = node.type === 'sizedBox' && isGiven(width) && !isGiven(height);
  return isHigh && !isMeant ? [`${describeNode(node)}: "height" is missing, so the box is as high as the screen.`] : [];
}

/**
 * Finds a bar that hides the back button on a page without another way back. Pages with a bottom navigation bar don't
 * need one.
 */
function findHiddenBackButton(page: JsonMap): readonly string[] {
  const bar = groupNodesShownTogether(page)
    .flat()
    .find(({ parameters }) => String((parameters as JsonMap).hideLogo) === 'true');
  const closes = /closePage|close_page|popScreen|navBottomBar/.test(JSON.stringify(page));
  return bar && !closes
    ? [
        `${describeNode(bar)}: "hideLogo" also hides the back button. Remove it, or add another button that closes the page.`,
      ]
    : [];
}

/**
 * Whether a parameter has an effect in the older format of a component. Also returns true if the parameter only repeats
 * the default value, because that isn't a mistake.
 */
function changesOlderForm(definition: RecordType<Fields>, older: OlderForm, parameters: JsonMap, key: string): boolean {
  const defaultValue = older.record.defaults[key];
  const repeatsDefault =
    defaultValue !== undefined && deepEqual(older.record.readGiven(parameters, () => {})[key], defaultValue);
  if (repeatsDefault && !definition.fields[key]) return true;
  const readOrUndefined = (given: JsonMap) => {
    try {
      return readMergedWithOlderForm(definition, older, given, () => {});
    } catch {
      return undefined;
    }
  };
  const result = readOrUndefined(parameters);
  // The app itself reports parameters that it can't read at all.
  if (!result) return true;
  const otherParameters = Object.fromEntries(Object.entries(parameters).filter(([name]) => name !== key));
  return !deepEqual(result, readOrUndefined(otherParameters));
}

/** Whether a value contains a template variable, whose value isn't known yet. */
function containsTemplate(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return 'templateVariableName' in value || Object.values(value).some(containsTemplate);
}

/** Finds an expression that can't change the entry of a state. */
function findIneffectiveExpression(
  { operation, value }: JsonMap,
  path: unknown,
  initialValue: unknown,
): readonly string[] {
  if (typeof operation !== 'string') return [];
  if (!(operation in assignments))
    return [
      `"${operation}" can't change an entry. Calculate in "mathematicalReactions", and store the result with "set".`,
    ];
  const isWritten = operation === 'set' && value !== undefined && !/^\[(path|var):/.test(String(value));
  const isLost = isWritten && assignments.set?.(initialValue, value, []) === undefined;
  return isLost ? [`The entry "${path}" stays as it is, because ${quoteShortened(value)} has another type.`] : [];
}

function findMissingIcon({ iconName: name, iconFontFamily: family = 'PavoIcons' }: JsonMap): readonly string[] {
  if (typeof name !== 'string' || name === '' || family !== 'PavoIcons' || findIcon(name)) return [];
  return [`There is no icon "${name}".`];
}

const checker = new ResponseChecker();
/** The last warnings for each URL. The same warnings are not printed again, because many requests are repeated. */
const lastWarnings = new Map<string, string>();

/** Prints the mistakes in a response to the console, or the reason why it can't be read. */
export async function warnAboutMistakes(
  exchange: Exchange,
  knownRoutes: readonly JsonMap[],
  hasPageBelow: boolean,
): Promise<void> {
  const { method, url } = exchange.request;
  const fault = explainUnreadableResponse(exchange);
  const all = fault
    ? [fault]
    : [
        ...describeInvalidUtf8(exchange.text),
        ...(await checker.checkNextResponse(
          map.read(parseJsonOrThrow(exchange.text || '{}')),
          knownRoutes,
          hasPageBelow,
        )),
      ];
  const name = `${method} ${url.origin}${url.pathname}`;
  if (lastWarnings.get(name) === all.join()) return;
  lastWarnings.set(name, all.join());
  const place = url.origin === location.origin ? url.pathname : url.origin + url.pathname;
  for (const advice of all) console.warn(`${place}: ${advice}`);
}
