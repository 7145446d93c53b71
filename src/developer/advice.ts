import { PaddingDefinition } from '../components/layout/padding';
import { createRegistryWithFirstPageLoaded } from '../components/registry';
import { createIconIfNameIsValid } from '../design/icons';
import { ThemeDocument } from '../design/themeDocument';
import { ActionResponse } from '../engine/actions/response';
import { isAppActionUrl } from '../engine/actions/roles';
import type { ComponentType } from '../engine/nodes/componentRegistry';
import { type OlderForm, readWithOlderForm } from '../engine/nodes/readWithOlderForm';
import { containsValue } from '../engine/nodes/templates';
import { hasAnyKnownNodeOrEmptyBody, PageScaffold, readPageOrSingleNode } from '../engine/pages/pageScaffold';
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
import { describeInvalidBooleanReadAsFalse, type StateEntries } from './adviceOnBooleans';
import {
  describeFieldsWithSameFormId,
  describeNode,
  findDuplicateValuesWithNodeNames,
  findNodesOnPage,
  groupNodesShownTogether,
} from './adviceOnNames';
import {
  describeNonNumericOperand,
  findImpossibleAmounts,
  findNonNumericOperands,
  findTooFrequentPolling,
  isCalculation,
} from './adviceOnNumbers';
import {
  describeIgnoredPartsOfCondition,
  describeMisplacedPlaceholders,
  findUnnamedCalculationResults,
} from './adviceOnOperations';
import { findThemeMistakes } from './adviceOnThemes';
import { describeInvalidEncoding, explainUnreadableResponse, quoteShortened } from './adviceOnUnreadableResponses';

/** Parameters that every component accepts. */
const paddingKeys = ['padding', 'paddingTop', 'paddingBottom', 'paddingLeft', 'paddingRight'];
const keysOfAllComponents = ['context', 'nodeId', 'stateObservers', ...paddingKeys];
/** The keys that have a meaning in a node itself. All others belong in its parameters. */
const nodeKeys = ['type', 'key', 'uniqueKey', 'scrollKey', 'parameters', 'template', 'enableTemplates'];
/**
 * Elements with one of these properties can be shorter than the screen, and so can everything inside them.
 * `targetNodeId` and `payloadTemplates` are listed because they insert content into the page later, possibly inside
 * such an element.
 */
const heightLimitingKeys = ['height', 'constraints', 'aspectRatio', 'bottom', 'targetNodeId', 'payloadTemplates'];
/** Keys in responses and actions whose value is the route of a page to open. */
const keysWithRoutes = ['goTo', 'openPageSuccess', 'openPageFail', 'openPageUnsure', 'openPageFinish'];

/** The facts about an object that follow from its position in a response. */
interface Place {
  /** Whether the object is inside an element that may limit the height of its content. */
  readonly isHeightLimited: boolean;
  /** Whether this object is the value of a node's `parameters` property. */
  readonly isInNode: boolean;
}

/**
 * Finds everything in a backend's responses that has no effect, such as a property in the wrong place or an unknown
 * name. The messages quote the response, so they must only appear in the console of the developer's own machine.
 */
export class ResponseChecker {
  private readonly components = createRegistryWithFirstPageLoaded();
  /** The states in all responses so far, keyed by id. Each state has the initial values of its entries. */
  private readonly states = new Map<unknown, Map<unknown, unknown>>();
  /**
   * The ids of states that were changed by a response that also contained a page. The page that defines such a state
   * may not be open yet, so don't report the state as missing.
   */
  private readonly sharedStateIds = new Set<unknown>();
  /**
   * The state entries that are used in calculations on any page. For example, "cart.total" is the entry "total" of the
   * state "cart".
   */
  private readonly calculatedEntries = new Set<string>();
  private readonly nodeIds = new Set<unknown>();
  /**
   * For each "nodeId" that several nodes of a page share, a description of these nodes. If several pages use the same
   * "nodeId", only the latest page counts.
   */
  private readonly duplicateNodeIds = new Map<unknown, string>();
  /** The paths of all known routes. Empty until there is a configuration. */
  private routes: ReadonlySet<unknown> = new Set();
  /** Objects that are properties of a node, and not nodes themselves, although some of them have a "type". */
  private readonly nestedRecords = new WeakSet<object>();

  /**
   * Returns a message for each mistake in a response. `knownRoutes` are the routes that the app already has.
   * `hasPageBelow` says whether the shopper can go back from the page in the response; if so, that page needs a back
   * button.
   */
  async checkNextResponse(
    response: JsonMap,
    knownRoutes: readonly JsonMap[] = [],
    hasPageBelow = false,
  ): Promise<readonly string[]> {
    const { action, render } = response;
    const { save, ...otherActions } = isMap(action) ? action : {};
    const reactions = mapsInList(otherActions.reactions);
    const updates = mapsInList(otherActions.partialUpdates);
    // The parts of a response can refer to each other in any order. So all nodes, states and routes are remembered
    // before the checks begin.
    this.rememberNodesAndStates(response);
    this.rememberRoutes([...knownRoutes, ...mapsInList(isMap(save) && save.routes)]);
    if (render) this.rememberIdsOfChangedStates(reactions);
    const actionsForThisPage = {
      ...otherActions,
      reactions: this.omitChangesProbablyForOtherPages(reactions, Boolean(render)),
      partialUpdates: this.pickUpdatesOfThisPageOrAll(updates),
    };
    const responseWithoutParts = { ...response, action: otherActions, render: null };
    const mistakes = [
      ...this.findPropertyMistakesNotReportedByApp(ActionResponse, responseWithoutParts, 'the response'),
      ...(isMap(save) ? this.checkConfiguration(save) : []),
      ...this.findPageMistakes(render),
      ...(hasPageBelow ? mapsInList(render).flatMap(findHiddenBackButton) : []),
      ...(await this.checkRecursively({ action: actionsForThisPage, save, render })),
    ];
    this.forgetNodeIdsRemovedByUpdates(updates);
    return [...new Set(mistakes)];
  }

  private rememberNodesAndStates(response: JsonMap): void {
    for (const nodeId of findNodeIds(response)) this.nodeIds.add(nodeId);
    for (const object of objectsIn(response)) {
      this.rememberState(object);
      if (isCalculation(object)) this.calculatedEntries.add(nameOfEntry(object));
      if (object.type === 'page') this.updateDuplicateNodeIds(findNodesOnPage(object));
    }
  }

  private rememberRoutes(routes: readonly JsonMap[]): void {
    this.routes = new Set([...this.routes, ...routes.map(({ path }) => path)]);
  }

  private rememberIdsOfChangedStates(changes: readonly JsonMap[]): void {
    for (const { targetId } of changes) this.sharedStateIds.add(numberToText(targetId));
  }

  private checkConfiguration(configuration: JsonMap): readonly string[] {
    const themeMistakes = mapsInList(configuration.themes).flatMap((theme) => [
      ...findThemeMistakes(theme),
      ...this.findPropertyMistakesNotReportedByApp(ThemeDocument, theme, `theme "${theme.name}"`),
    ]);
    return [
      ...this.findPropertyMistakesNotReportedByApp(AppConfiguration, configuration, '"save"'),
      ...requiredRouteKeys.flatMap((key) => this.explainIfRouteIsUnknown(configuration[key])),
      ...themeMistakes,
    ];
  }

  /**
   * Drops changes to a state that no page has had yet, if a later page will probably bring that state, such as the
   * cart. We assume so if the state was ever changed by a response that also contained a page.
   */
  private omitChangesProbablyForOtherPages(changes: readonly JsonMap[], isSentWithPage: boolean): readonly JsonMap[] {
    return changes.filter(({ targetId, path }) => {
      const state = this.findRememberedState({ id: targetId });
      if (!state) return !this.sharedStateIds.has(numberToText(targetId));
      // If the response also contains a page, drop changes to entries that this state doesn't have. They are probably
      // meant for a page that opens later and whose state has the same id as this one.
      return !isSentWithPage || state.has(numberToText(path));
    });
  }

  /**
   * Returns the updates for nodes on this page. The rest are dropped, because a response can also update other pages.
   * If no update is for this page, returns all of them, so that they are reported as mistakes.
   */
  private pickUpdatesOfThisPageOrAll(updates: readonly JsonMap[]): readonly JsonMap[] {
    const hasNode = (update: JsonMap) => this.nodeIds.has(targetNodeIdOf(update));
    if (!updates.some(hasNode)) return updates;
    return updates.filter((update) => hasNode(update) || !targetNodeIdOf(update));
  }

  /** Remembers the entries of a state. Objects without "contextData" are not states. */
  private rememberState({ id, contextData }: JsonMap): void {
    if (!Array.isArray(contextData)) return;
    const stateId = numberToText(id);
    const entries = this.states.get(stateId) ?? new Map();
    for (const entry of contextData) if (isMap(entry)) entries.set(numberToText(entry.path), entry.value);
    this.states.set(stateId, entries);
  }

  private findPageMistakes(render: unknown): readonly string[] {
    const documents = mapsInList(render);
    const pages = documents.filter(({ type }) => type === 'page');
    // The app only draws the first document, so it doesn't matter whether the others are empty.
    const [drawnDocument] = documents;
    return [
      ...(drawnDocument ? this.explainEmptyPage(drawnDocument) : []),
      ...pages.flatMap((page) => this.checkPage(page)),
    ];
  }

  private checkPage(page: JsonMap): readonly string[] {
    return [
      ...this.findPropertyMistakesNotReportedByApp(PageScaffold, page, 'the page'),
      ...(page.body === null ? ['The "body" is null, so the page is empty. Send an array of nodes.'] : []),
      ...groupNodesShownTogether(page).flatMap(describeFieldsWithSameFormId),
    ];
  }

  /** Explains why a page has nothing to show. The app itself only reports that the page is empty. */
  private explainEmptyPage(document: JsonMap): readonly string[] {
    if (hasAnyKnownNodeOrEmptyBody(document, this.components)) return [];
    const readErrors: unknown[] = [];
    const page = readPageOrSingleNode(document, (error) => readErrors.push(error));
    const unknown = page.body.flatMap(({ type }) => (type ? [`There is no component of the type "${type}".`] : []));
    const unreadable = readErrors.map((error) =>
      error instanceof ReadError ? `${error.path}: ${error.message}` : error,
    );
    const reasons = [...unreadable, ...unknown].join(' ');
    return [`The page has nothing to show. ${reasons}`.trim()];
  }

  /** Checks the page that an "openContainer" node opens. The parameters of the node are the properties of that page. */
  private checkPageOpenedByContainer(node: unknown, place: string): readonly string[] {
    return isMap(node) && isMap(node.parameters)
      ? this.findPropertyMistakesNotReportedByApp(PageScaffold, node.parameters, place)
      : [];
  }

  /** Forgets the id of a replaced node, unless the new node has the same id. */
  private forgetNodeIdsRemovedByUpdates(updates: readonly JsonMap[]): void {
    for (const update of updates) {
      const id = targetNodeIdOf(update);
      if (containsValue([], update.widget, String(id))) continue;
      // If another node has the same id, that node is still on the page, so the id must stay in `nodeIds`.
      const hadDuplicate = this.duplicateNodeIds.delete(id);
      if (!hadDuplicate) this.nodeIds.delete(id);
    }
  }

  private updateDuplicateNodeIds(nodes: readonly JsonMap[]): void {
    for (const { parameters } of nodes) this.duplicateNodeIds.delete(numberToText((parameters as JsonMap).nodeId));
    for (const [id, names] of findDuplicateValuesWithNodeNames(nodes, 'nodeId')) this.duplicateNodeIds.set(id, names);
  }

  private async checkRecursively(
    object: JsonMap,
    place: Place = { isHeightLimited: false, isInNode: false },
  ): Promise<readonly string[]> {
    const mistakes = await this.checkObjectItself(object, place);
    const isHeightLimited = place.isHeightLimited || heightLimitingKeys.some((key) => isGiven(object[key]));
    const isNode = this.looksLikeNodeOfKnownType(object);
    const mistakesInParts = Object.entries(object).map(async ([key, part]) => {
      // The parameters of the app's own actions were already checked together with the action.
      if (key === 'parameters' && isAppActionUrl(String(object.url))) return [];
      const innerPlace = { isHeightLimited, isInNode: isNode && key === 'parameters' };
      const innerObjects = [part].flat(Number.POSITIVE_INFINITY).filter(isMap);
      return Promise.all(innerObjects.map((inner) => this.checkRecursively(inner, innerPlace)));
    });
    return [...mistakes, ...(await Promise.all(mistakesInParts)).flat(2)];
  }

  /** Checks a node, an action, a reaction or an update, but not the objects inside it. */
  private async checkObjectItself(object: JsonMap, { isHeightLimited, isInNode }: Place): Promise<readonly string[]> {
    return [
      ...(this.looksLikeNodeOfKnownType(object) ? await this.checkNodeWithoutChildren(object) : []),
      ...(isHeightLimited ? [] : findBoxWithoutHeight(object)),
      ...(await findActionMistakes(object)),
      // In the parameters of a node, such as a "webView", the "url" is not a route.
      ...this.describeMissingRoutes(isInNode ? { ...object, url: undefined } : object),
      ...this.checkReferences(object),
      ...findMissingIcon(object),
      ...findTooFrequentPolling(object),
      ...findUnnamedCalculationResults(object),
      ...describeIgnoredPartsOfCondition(object),
      ...describeMisplacedPlaceholders(object),
    ];
  }

  /** Whether an object is a node. Actions and some nested properties have a "type", too. */
  private looksLikeNodeOfKnownType(object: JsonMap): boolean {
    const { type, url, parameters = {} } = object;
    if (typeof url === 'string' || this.nestedRecords.has(object)) return false;
    return typeof type === 'string' && isMap(parameters) && this.components.has(type);
  }

  /** Checks a node and its parameters, but not the nodes inside it. Each message begins with the name of the node. */
  private async checkNodeWithoutChildren(node: JsonMap): Promise<readonly string[]> {
    const type = String(node.type);
    const parameters = isMap(node.parameters) ? node.parameters : {};
    await this.components.loadIfNotLoaded(type)?.loaded;
    const component = this.components.findLoaded(type);
    if (!component) return [];
    const name = describeNode(node);
    const mistakes = [
      ...findMisplacedProperties(node, component),
      ...this.checkReactivePaths(parameters),
      ...findImpossibleAmounts(component.definition, parameters, this.findRememberedState(parameters.context)),
      ...describeUnselectedRadioGroup(parameters),
    ];
    return [
      ...mistakes.map((mistake) => `${name}: ${mistake}`),
      // No prefix is added here: the following checks already start their messages with `name` and the nested object
      // that has the mistake, such as `styleOverrides`.
      ...(await this.checkParametersOfActuallyDrawnComponent(component, parameters, name)),
      ...this.checkPageOpenedByContainer(parameters.openChild, `${name}, the page`),
    ];
  }

  /**
   * Checks the parameters of a component that may be drawn as another one. For example, an "inputText" with several
   * lines is drawn as an "inputTextArea", which has other properties.
   */
  private async checkParametersOfActuallyDrawnComponent(
    component: ComponentType,
    parameters: JsonMap,
    name: string,
  ): Promise<readonly string[]> {
    const chooseOther = (given: JsonMap) => component.chooseOtherComponent?.(given, () => {});
    const other = chooseOther(parameters);
    if (!other) return this.checkParameters(component, parameters, name);
    await this.components.loadIfNotLoaded(other.type)?.loaded;
    const drawnComponent = this.components.findLoaded(other.type);
    if (!drawnComponent) return [];
    // Skip parameters that only decide whether `component` or `other` is drawn, such as the number of lines.
    const otherParameters = pickEntries(
      other.parameters,
      (key, value) => parameters[key] === value && !chooseOther({ [key]: value }),
    );
    return this.checkParameters(drawnComponent, otherParameters, `${name}, drawn as "${other.type}"`);
  }

  /** Returns a sentence for each mistake in a component's parameters. */
  private checkParameters({ definition, older }: ComponentType, parameters: JsonMap, name: string): readonly string[] {
    // Many documents still use the older format of a component. The app understands it, so it is no mistake.
    const isOlder = (key: string) => older !== undefined && isOlderParameter(key, parameters, definition, older);
    const isOwnParameter = (key: string) => !keysOfAllComponents.includes(key) && !isOlder(key);
    const ownParameters = pickEntries(parameters, isOwnParameter);
    // Every component accepts paddings, although most definitions don't list them. A padding of 0 does no harm, so it is
    // never reported.
    const isGeneralPadding = (key: string) => paddingKeys.includes(key) && !definition.fields[key];
    const paddings = pickEntries(parameters, (key, value) => isGeneralPadding(key) && Number(value) !== 0);
    const state = this.findRememberedState(parameters.context);
    return [
      ...this.findPropertyMistakesNotReportedByApp(definition, ownParameters, name, state),
      ...this.findPropertyMistakesNotReportedByApp(PaddingDefinition, paddings, name),
    ];
  }

  /**
   * Finds properties that the record type doesn't have, and properties with an invalid value. Skips mistakes that the
   * app itself reports.
   */
  private findPropertyMistakesNotReportedByApp(
    record: RecordType<Fields>,
    document: JsonMap,
    place: string,
    state?: StateEntries,
  ): readonly string[] {
    const invalidKeys = new Set<string>();
    const values = record.readGiven(document, (key) => invalidKeys.add(key));
    const ineffectiveKeys = findIneffectiveKeys(record, document);
    return Object.entries(document).flatMap(([key, value]) => {
      // Values that the app can't read are skipped, because the app itself reports them.
      if (!isGiven(value) || invalidKeys.has(key)) return [];
      if (ineffectiveKeys.has(key)) return [`${place}: There is no property "${key}".`];
      if (!record.fields[key]) return [];
      const mistake = findPropertyMistake(record, key, value, values[key], state);
      if (mistake !== undefined) return [`${place}: ${mistake}`];
      return this.checkAndRememberRecordOrList(values[key], value, `${place}, ${key}`);
    });
  }

  private checkAndRememberRecordOrList(parsed: unknown, rawValue: unknown, place: string): readonly string[] {
    // If the lists differ in length, some items couldn't be read. The indexes of the other items then don't match.
    if (Array.isArray(parsed) && Array.isArray(rawValue) && parsed.length === rawValue.length)
      return parsed.flatMap((item, index) =>
        this.checkAndRememberNestedRecord(item, rawValue[index], `${place} ${index}`),
      );
    return this.checkAndRememberNestedRecord(parsed, rawValue, place);
  }

  private checkAndRememberNestedRecord(parsed: unknown, value: unknown, place: string): readonly string[] {
    const record = recordTypeOf(parsed);
    if (!record || !isMap(value) || record.name === 'NodeDefinition') return [];
    this.nestedRecords.add(value);
    // Some nested objects are nodes that only their parent can draw. Like all nodes, they have their properties in
    // "parameters".
    const isNode = isMap(value.parameters) && !record.fields.parameters;
    return this.findPropertyMistakesNotReportedByApp(record, isNode ? (value.parameters as JsonMap) : value, place);
  }

  /**
   * Returns the state that a node refers to by the id in its `context`. The state contains every initial value that a
   * response has declared for it so far.
   */
  private findRememberedState(context: unknown): StateEntries | undefined {
    return isMap(context) ? this.states.get(numberToText(context.id)) : undefined;
  }

  /**
   * Finds properties that can't get a value from the state: either the node has no state, or its state lacks the entry
   * that the property names.
   */
  private checkReactivePaths({ context, ...properties }: JsonMap): readonly string[] {
    const entries = this.findRememberedState(context);
    return Object.entries(properties).flatMap(([key, value]) => {
      if (!isMap(value) || !('reactivePath' in value)) return [];
      if (!context) return [`"${key}" has a "reactivePath", but the node has no "context". Add one.`];
      const { reactivePath } = value;
      // Skip paths that aren't strings: the app already reports those.
      if (typeof reactivePath !== 'string' || entries?.has(reactivePath)) return [];
      return [`"${key}" follows the entry "${reactivePath}", but the state has no such entry.`];
    });
  }

  private describeMissingRoutes(action: JsonMap): readonly string[] {
    const { type = 'navigation', url } = action;
    const openedPages = [type === 'navigation' ? url : undefined, ...keysWithRoutes.map((key) => action[key])];
    return openedPages.flatMap((page) => this.explainIfRouteIsUnknown(page));
  }

  private explainIfRouteIsUnknown(page: unknown): readonly string[] {
    if (typeof page !== 'string') return [];
    const [path = ''] = page.split(/[?#]/);
    if (/^[\w-]+$/.test(path)) return [`There is no route "${path}". Routes begin with "/".`];
    const isLost = /^\/./.test(path) && path !== licensesPath && this.routes.size > 0 && !this.routes.has(path);
    return isLost ? [`There is no route "${path}". Add it to the "routes" of the configuration.`] : [];
  }

  /** Checks the ids with which an object refers to a state, or to the node that it replaces. */
  private checkReferences(object: JsonMap): readonly string[] {
    const { fromContext, widget } = object;
    if (typeof fromContext === 'string')
      return fromContext.split(',').flatMap((id) => this.explainIfNoPageHadState(id.trim()));
    const updateMistakes = isMap(widget) ? this.checkExactlyOneUpdateTarget(widget, targetNodeIdOf(object)) : [];
    return updateMistakes.length > 0 ? updateMistakes : this.checkStateUse(object);
  }

  private checkExactlyOneUpdateTarget(newNode: JsonMap, nodeId: unknown): readonly string[] {
    if (nodeId === undefined)
      return [`${describeNode(newNode)}: The update has no "targetNodeId". Add the "nodeId" of the node to replace.`];
    // An id that is not a text is skipped, because the app itself reports it.
    if (typeof nodeId === 'string' && !this.nodeIds.has(nodeId))
      return [`No node has the "nodeId" "${nodeId}", so the update replaces nothing.`];
    const duplicates = this.duplicateNodeIds.get(nodeId);
    return duplicates ? [`${duplicates} have the same "nodeId" "${nodeId}". Only the last one is replaced.`] : [];
  }

  private explainIfNoPageHadState(stateId: string): readonly string[] {
    return this.states.has(stateId) ? [] : [`No page has had a state with the id "${stateId}".`];
  }

  /**
   * Returns a sentence for each mistake in a change, a calculation or a condition. Each of them refers to a state by its
   * id ("targetId") and to one entry of that state by its name ("path"). Only a change also has an "expression".
   */
  private checkStateUse(use: JsonMap): readonly string[] {
    const stateId = numberToText(use.targetId);
    const hasPath = typeof numberToText(use.path) === 'string';
    // Objects without a "targetId" don't use a state. If the "path" is invalid, the app itself reports that.
    if (typeof stateId !== 'string' || !hasPath) return [];
    const entries = this.states.get(stateId);
    if (!entries) return this.explainIfNoPageHadState(stateId);
    const unknownEntry = listEntriesUsedIn(use).find((entry) => !entries.has(entry));
    if (unknownEntry !== undefined) return [`The state "${stateId}" has no entry "${unknownEntry}".`];
    if (isCalculation(use)) return findNonNumericOperands(use, entries);
    return isMap(use.expression) ? this.checkChange(use, use.expression, entries) : [];
  }

  /**
   * Finds a change that has no effect, or that stores something other than a number in an entry that pages use in
   * calculations.
   */
  private checkChange(change: JsonMap, expression: JsonMap, entries: StateEntries): readonly string[] {
    const { path } = change;
    const mistakes = findIneffectiveExpression(expression, path, entries.get(numberToText(path)));
    const isUsedInCalculation = this.calculatedEntries.has(nameOfEntry(change));
    if (mistakes.length > 0 || !isUsedInCalculation) return mistakes;
    return describeNonNumericOperand(`The entry "${path}"`, expression.value);
  }
}

/** Returns all objects in a document. An object comes before the objects in it. */
function* objectsIn(value: object): Generator<JsonMap> {
  if (isMap(value)) yield value;
  for (const inner of Object.values(value)) if (typeof inner === 'object' && inner !== null) yield* objectsIn(inner);
}

/**
 * Returns the ids of the nodes that are sure to be on the page after this response. If a new node replaces an old one
 * with the same id, this id is left out: the replacement only happens if the old node is on the page, and we don't know
 * whether it is.
 */
function findNodeIds(value: unknown, idOfReplacedNode?: unknown): readonly unknown[] {
  if (typeof value !== 'object' || value === null) return [];
  const { widget: newNode, nodeId } = value as JsonMap;
  const ignoredId = newNode ? (targetNodeIdOf(value as JsonMap) ?? idOfReplacedNode) : idOfReplacedNode;
  const ids = Object.values(value).flatMap((inner) => findNodeIds(inner, ignoredId));
  return isGiven(nodeId) && numberToText(nodeId) !== ignoredId ? [numberToText(nodeId), ...ids] : ids;
}

/** Returns the full name of the entry that an operation uses, such as "cart.total". */
function nameOfEntry({ targetId, path }: JsonMap): string {
  return `${targetId}.${path}`;
}

/**
 * Returns the names of the state entries that a change, calculation or condition uses: the name in `path`, and the name
 * in a placeholder, such as "total" in "[path:total]".
 */
function listEntriesUsedIn({ path, value, expression }: JsonMap): readonly unknown[] {
  const changedValue = isMap(expression) ? expression.value : undefined;
  return [numberToText(path), ...findEntryInPlaceholder(value), ...findEntryInPlaceholder(changedValue)];
}

/** Returns "total" for the value "[path:total]", and nothing for other values. */
function findEntryInPlaceholder(value: unknown): readonly string[] {
  return /^\[path:(.*)\]$/.exec(String(value))?.slice(1) ?? [];
}

/** Finds properties outside the parameters of a node, where most components ignore them. */
function findMisplacedProperties(node: JsonMap, { readsWholeNode }: ComponentType): readonly string[] {
  if (readsWholeNode) return [];
  const keys = Object.keys(node).filter((key) => !nodeKeys.includes(key));
  return keys.map((key) => `"${key}" is ignored here. Move it into "parameters".`);
}

/**
 * Returns the unknown properties that the app ignores: without them, it reads the same values from the document.
 * Alternative spellings of known properties aren't returned, because the app does read them.
 */
function findIneffectiveKeys(record: RecordType<Fields>, document: JsonMap): ReadonlySet<string> {
  // Invalid values are ignored here, because the app itself reports them.
  const read = (properties: JsonMap) => record.readGiven(properties, () => {});
  const values = read(document);
  const haveNoEffect = (keys: ReadonlySet<string>) =>
    deepEqual(values, read(pickEntries(document, (key) => !keys.has(key))));
  const unknownKeys = new Set(Object.keys(document).filter((key) => !record.fields[key]));
  // A response may contain thousands of unknown properties, so all are first tested together.
  if (haveNoEffect(unknownKeys)) return unknownKeys;
  return new Set([...unknownKeys].filter((key) => haveNoEffect(new Set([key]))));
}

/** Explains what is wrong with the value of a known property. `parsed` is undefined if the value is invalid. */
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
  return describeInvalidBooleanReadAsFalse(record, key, value, state);
}

/** Returns the id of the node that an update replaces. Responses call it "targetNodeId" or "nodeId". */
function targetNodeIdOf({ targetNodeId, nodeId }: JsonMap): unknown {
  return numberToText(targetNodeId ?? nodeId);
}

/** Whether a property has a value. Some backends write null for a property that they could leave out. */
function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null;
}

function pickEntries(object: JsonMap, isPicked: (key: string, value: unknown) => boolean): JsonMap {
  return Object.fromEntries(Object.entries(object).filter(([key, value]) => isPicked(key, value)));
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
 * a single button: several such groups can form one question, so the selected button may be in another group.
 */
function describeUnselectedRadioGroup({ radios, groupValue }: JsonMap): readonly string[] {
  if (!Array.isArray(radios) || radios.length < 2) return [];
  // A value that is bound to a state is an object, and not a text. It can change later, so it isn't checked.
  const chosen = numberToText(groupValue);
  if (typeof chosen !== 'string' || chosen === '') return [];
  // A button's value isn't known yet if it comes from a template or a state. It may turn out to match the group's
  // value, so don't report a mistake.
  const hasUnknownValue = (radio: unknown) => !isMap(radio) || containsTemplate(radio) || isMap(radio.value);
  const canBeSelected = radios.some((radio) => hasUnknownValue(radio) || numberToText(radio.value) === chosen);
  if (canBeSelected) return [];
  return [`"groupValue" is ${quoteShortened(chosen)}, but no radio button has this value, so none is selected.`];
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

/** Finds a bar that hides the back button on a page without another way back. */
function findHiddenBackButton(page: JsonMap): readonly string[] {
  const bar = findNodesOnPage(page).find(({ parameters }) => String((parameters as JsonMap).hideLogo) === 'true');
  if (!bar || wayBackPattern.test(JSON.stringify(page))) return [];
  return [
    `${describeNode(bar)}: "hideLogo" also hides the back button. Remove it, or add another button that closes the page.`,
  ];
}

/**
 * Matches a page that has a way back: an action that closes the page, or the bottom bar of a main page, which needs no
 * back button. The action can be nested anywhere, for example in a dialog's buttons, so the page's whole JSON text is
 * searched.
 */
const wayBackPattern = /closePage|close_page|popScreen|navBottomBar/;

/** Whether a parameter is only valid in the older format of a component. */
function isOlderParameter(key: string, parameters: JsonMap, definition: RecordType<Fields>, older: OlderForm): boolean {
  const isUnderstoodToday = definition.readGiven(parameters, () => {})[key] !== undefined;
  if (isUnderstoodToday || !(key in older.record.fields)) return false;
  const olderValue = older.record.readGiven(parameters, () => {})[key];
  const repeatsDefault = olderValue !== undefined && deepEqual(olderValue, older.record.defaults[key]);
  // A parameter that only repeats its default has no effect, but is accepted because it does no harm.
  if (repeatsDefault && !definition.fields[key]) return true;
  return containsTemplate(parameters[key]) || hasEffectInOlderForm(key, parameters, definition, older);
}

function hasEffectInOlderForm(
  key: string,
  parameters: JsonMap,
  definition: RecordType<Fields>,
  older: OlderForm,
): boolean {
  try {
    const read = (given: JsonMap) => readWithOlderForm(definition, older, given, () => {});
    const withoutParameter = pickEntries(parameters, (name) => name !== key);
    return !deepEqual(read(parameters), read(withoutParameter));
  } catch {
    // Without `key`, the parameters can't be read, because a required one is missing. Either `key` itself is required,
    // so it does have an effect, or a different parameter is missing, which the app reports elsewhere. Don't report
    // `key` as useless in either case.
    return true;
  }
}

/** Whether a value contains a template variable, whose value isn't known yet. */
function containsTemplate(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return 'templateVariableName' in value || Object.values(value).some(containsTemplate);
}

/**
 * Reports an expression that has no effect on the state, because its operation is unknown or its value has the wrong
 * type.
 */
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
  if (typeof name !== 'string' || name === '' || family !== 'PavoIcons' || createIconIfNameIsValid(name)) return [];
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
  const mistakes = await findMistakes(exchange, knownRoutes, hasPageBelow);
  const name = `${method} ${url.origin}${url.pathname}`;
  if (lastWarnings.get(name) === mistakes.join()) return;
  lastWarnings.set(name, mistakes.join());
  const place = url.origin === location.origin ? url.pathname : url.origin + url.pathname;
  for (const mistake of mistakes) console.warn(`${place}: ${mistake}`);
}

async function findMistakes(
  exchange: Exchange,
  knownRoutes: readonly JsonMap[],
  hasPageBelow: boolean,
): Promise<readonly string[]> {
  const fault = explainUnreadableResponse(exchange);
  if (fault) return [fault];
  const response = map.read(parseJsonOrThrow(exchange.text || '{}'));
  return [
    ...describeInvalidEncoding(exchange.text),
    ...(await checker.checkNextResponse(response, knownRoutes, hasPageBelow)),
  ];
}
