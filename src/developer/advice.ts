import { PaddingDefinition } from '../components/layout/padding';
import { createRegistryWithFirstPageLoaded } from '../components/registry';
import { iconFor } from '../design/icons';
import { ThemeDocument } from '../design/themeDocument';
import { ActionResponse } from '../engine/actions/response';
import { isInternal } from '../engine/actions/roles';
import { type Older, readMerged } from '../engine/nodes/merge';
import type { ComponentType } from '../engine/nodes/registry';
import { mentions } from '../engine/nodes/templates';
import { PageScaffold, readPage, showsAnything } from '../engine/pages/scaffold';
import { assignments } from '../engine/state/operators';
import { AppConfiguration } from '../network/configuration';
import type { Exchange } from '../network/dependencies';
import { licensesPath } from '../network/routes';
import { requiredRouteKeys } from '../network/specialRoutes';
import { isMap, type JsonMap, map } from '../records/codecs';
import { ReadError } from '../records/errors';
import { type Fields, type RecordType, recordTypeOf } from '../records/record';
import { deepEqual, parseJson } from '../records/values';
import { adviceOnAction } from './adviceOnActions';
import { nameOf, namesakes, nodesOf, rivalFields } from './adviceOnNames';
import { calculates, hurriedPolling, oddAmounts, uncountable, zeroFrom } from './adviceOnNumbers';
import { idleOperations } from './adviceOnOperations';
import { adviceOnTheme } from './adviceOnThemes';
import { oddTruth, type State } from './adviceOnTruths';
import { lostLetters, quoted, unreadable } from './unreadable';

/** Any component takes them among its parameters, too. */
const paddings = ['padding', 'paddingTop', 'paddingBottom', 'paddingLeft', 'paddingRight'];
const common = ['context', 'nodeId', 'stateObservers', ...paddings];
/** All that counts beside the parameters of a node. */
const beside = ['type', 'key', 'uniqueKey', 'scrollKey', 'parameters', 'template', 'enableTemplates'];
/** What is in something with one of these may be lower than the screen. Nobody knows yet where the last two will stand. */
const lowering = ['height', 'constraints', 'aspectRatio', 'bottom', 'targetNodeId', 'payloadTemplates'];
/** By these answers and actions open pages. */
const opening = ['goTo', 'openPageSuccess', 'openPageFail', 'openPageUnsure', 'openPageFinish'];

/**
 * Finds what does nothing in the documents of a backend: properties in the wrong place, names that nothing has. What it says
 * is for the console of the developer's own machine alone, so it may quote them.
 */
export class Advisor {
  private readonly components = createRegistryWithFirstPageLoaded();
  /** The states of all documents until now, and what their entries begin with. */
  private readonly states = new Map<unknown, Map<unknown, unknown>>();
  /** The ids of states that responses with a page have changed. The pages that have these states may not be open yet. */
  private readonly sharedStates = new Set<unknown>();
  /** The entries with which pages calculate. */
  private readonly counted = new Set<string>();
  private readonly nodeIds = new Set<unknown>();
  /** The nodes that share a "nodeId" on the latest page that has it. */
  private readonly twins = new Map<unknown, string>();
  /** Those of the configuration, once it has come. */
  private routes: ReadonlySet<unknown> = new Set();
  /** What has a "type", and yet is no node but a part of one's properties. */
  private readonly parts = new WeakSet<object>();
  /** The parameters of nodes. */
  private readonly properties = new WeakSet<object>();

  /** `kept` are the routes that the app knows already, and a page that `covers` another one needs a way back. */
  async adviceOn(answer: JsonMap, kept: readonly JsonMap[] = [], covers = false): Promise<readonly string[]> {
    this.learn(answer);
    const { action, render } = answer;
    const { save, ...rest } = isMap(action) ? action : {};
    const routes = mapsIn(isMap(save) && save.routes);
    this.routes = new Set([...this.routes, ...[...kept, ...routes].map(({ path }) => path)]);
    const first = isMap(save) ? requiredRouteKeys.flatMap((key) => this.lostRoute(save[key])) : [];
    const frame = this.idle(ActionResponse as never, { ...answer, action: rest, render: null }, 'the response');
    const configuration = isMap(save) ? this.idle(AppConfiguration as never, save, '"save"') : [];
    const themes = mapsIn(isMap(save) && save.themes);
    const looks = themes.flatMap((theme) => [
      ...adviceOnTheme(theme),
      ...this.idle(ThemeDocument as never, theme, `theme "${theme.name}"`),
    ]);
    const changes = mapsIn(rest.reactions);
    if (render) for (const { targetId } of changes) this.sharedStates.add(word(targetId));
    const isForOtherPage = ({ targetId, path }: JsonMap) => {
      const state = this.stateOf({ id: targetId });
      return state ? render && !state.has(word(path)) : this.sharedStates.has(word(targetId));
    };
    const reactions = changes.filter((change) => !isForOtherPage(change));
    const updates = mapsIn(rest.partialUpdates);
    const isThere = (update: JsonMap) => this.nodeIds.has(targetOf(update));
    // One answer may be for several pages: then the node of another one is missed by nobody.
    const partialUpdates = updates.filter((update) => isThere(update) || !updates.some(isThere) || !targetOf(update));
    const nodes = await this.within([{ ...rest, reactions, partialUpdates }, save, render]);
    this.forget(updates);
    const pages = [...this.inPages(render), ...(covers ? mapsIn(render).flatMap(hiddenWayBack) : [])];
    return [...new Set([...frame, ...configuration, ...first, ...looks, ...pages, ...nodes])];
  }

  /** What takes the place of `replaced` doesn't say that this is there. */
  private learn(value: unknown, replaced?: unknown): void {
    if (typeof value !== 'object' || value === null) return;
    const update = isMap(value) && value.widget ? targetOf(value) : undefined;
    if (isMap(value) && value.nodeId !== undefined && ![replaced, update].includes(word(value.nodeId)))
      this.nodeIds.add(word(value.nodeId));
    if (isMap(value) && value.type === 'page') this.learnTwins(nodesOf(value).flat());
    if (isMap(value) && Array.isArray(value.contextData)) {
      const entries = this.states.get(word(value.id)) ?? new Map();
      for (const entry of value.contextData) if (isMap(entry)) entries.set(word(entry.path), entry.value);
      this.states.set(word(value.id), entries);
    }
    for (const inner of Object.values(value)) this.learn(inner, update ?? replaced);
  }

  private inPages(render: unknown): readonly string[] {
    const parts = mapsIn(render);
    const pages = parts.filter(({ type }) => type === 'page');
    return [
      ...parts.slice(0, 1).flatMap((page) => this.whyEmpty(page)),
      ...pages.flatMap((page) => this.idle(PageScaffold as never, page, 'the page')),
      ...pages.flatMap(({ body }) =>
        body === null ? ['The "body" is null, so the page is empty. Send an array of nodes.'] : [],
      ),
      ...pages.flatMap(nodesOf).flatMap(rivalFields),
    ];
  }

  /** The app says only that a page has nothing to show, since it never draws it. */
  private whyEmpty(document: JsonMap): readonly string[] {
    if (showsAnything(document, this.components)) return [];
    const reasons: unknown[] = [];
    const page = readPage(document, (error) => reasons.push(error));
    const unknown = page.body.flatMap(({ type }) => (type ? [`There is no component of the type "${type}".`] : []));
    const read = reasons.map((error) => (error instanceof ReadError ? `${error.path}: ${error.message}` : error));
    const all = [...read, ...unknown].join(' ');
    return [`The page has nothing to show. ${all}`.trim()];
  }

  /** A box that opens has its page among the parameters of a node, whose type means nothing. */
  private inPage(node: unknown, place: string): readonly string[] {
    return isMap(node) && isMap(node.parameters) ? this.idle(PageScaffold as never, node.parameters, place) : [];
  }

  /** What has taken the place of a node without its "nodeId" is found by no later answer. */
  private forget(updates: readonly JsonMap[]): void {
    for (const update of updates) {
      const id = targetOf(update);
      if (!mentions([], update.widget, String(id)) && !this.twins.delete(id)) this.nodeIds.delete(id);
    }
  }

  private learnTwins(nodes: readonly JsonMap[]): void {
    for (const { parameters } of nodes) this.twins.delete(word((parameters as JsonMap).nodeId));
    for (const [id, names] of namesakes(nodes, 'nodeId')) this.twins.set(id, names);
  }

  private async within(value: unknown, isLimited = false): Promise<readonly string[]> {
    if (typeof value !== 'object' || value === null) return [];
    const own = isMap(value)
      ? [
          ...(await this.inNode(value)),
          ...(isLimited ? [] : highBox(value)),
          ...(await adviceOnAction(value)),
          ...this.lostRoutes(value),
          ...this.inTarget(value),
          ...lostIcon(value),
          ...hurriedPolling(value),
          ...idleOperations(value),
        ]
      : [];
    const inner = isMap(value) && isInternal(String(value.url)) ? { ...value, parameters: undefined } : value;
    // Most parts are values, and there may be millions.
    const parts = Object.values(inner).filter((part) => typeof part === 'object');
    const isLower = isLimited || (isMap(value) && lowering.some((key) => (value[key] ?? undefined) !== undefined));
    return [...own, ...(await Promise.all(parts.map((part) => this.within(part, isLower)))).flat()];
  }

  private async inNode(node: JsonMap): Promise<readonly string[]> {
    const { type, parameters = {} } = node;
    if (typeof type !== 'string' || !isMap(parameters) || !this.components.has(type)) return [];
    if (typeof node.url === 'string' || this.parts.has(node)) return [];
    this.properties.add(parameters);
    await this.components.load(type);
    const component = this.components.find(type);
    if (!component) return [];
    const name = nameOf(node);
    const state = this.stateOf(parameters.context);
    const odd = [...oddAmounts(component.definition, parameters, state), ...lostChoice(parameters)];
    const misplaced = component.wholeNode ? [] : Object.keys(node).filter((key) => !beside.includes(key));
    return [
      ...misplaced.map((key) => `${name}: "${key}" is ignored here. Move it into "parameters".`),
      ...[...this.lostPaths(parameters), ...odd].map((fault) => `${name}: ${fault}`),
      ...(await this.inDrawn(component, parameters, name)),
      ...(type === 'openContainer' ? this.inPage(parameters.openChild, `${name}, the page`) : []),
    ];
  }

  /** What another component draws has the properties of that one, such as an "inputText" with several lines. */
  private async inDrawn(component: ComponentType, parameters: JsonMap, name: string): Promise<readonly string[]> {
    const drawnBy = (given: JsonMap) => component.handOver?.(given, () => {});
    const other = drawnBy(parameters);
    if (!other) return this.idleProperties(component, parameters, name);
    await this.components.load(other.type);
    const drawn = this.components.find(other.type);
    // What makes it the other one has done enough.
    const isLeft = ([key, value]: [string, unknown]) => parameters[key] === value && !drawnBy({ [key]: value });
    const rest = Object.entries(other.parameters).filter(isLeft);
    return drawn ? this.idleProperties(drawn, Object.fromEntries(rest), `${name}, drawn as "${other.type}"`) : [];
  }

  private idleProperties({ definition, older }: ComponentType, parameters: JsonMap, name: string): readonly string[] {
    const read = definition.readGiven(parameters, () => {});
    /** What today's form can't read may still mean something in an older one. */
    const isOlder = (key: string) =>
      older !== undefined &&
      key in older.record.fields &&
      read[key] === undefined &&
      (isTemplate(parameters[key]) || countsAsOlder(definition, older, parameters, key));
    const given = Object.entries(parameters).filter(([key]) => !common.includes(key) && !isOlder(key));
    const spaces = Object.entries(parameters).filter(
      ([key, value]) => paddings.includes(key) && !definition.fields[key] && Number(value) !== 0,
    );
    return [
      ...this.idle(definition, Object.fromEntries(given), name, this.stateOf(parameters.context)),
      ...this.idle(PaddingDefinition as never, Object.fromEntries(spaces), name),
    ];
  }

  /** The properties that a record doesn't have, and those whose values mean nothing to it. */
  private idle(record: RecordType<Fields>, document: JsonMap, place: string, state?: State): readonly string[] {
    const unread = new Set<string>();
    const read = record.readGiven(document, (key) => unread.add(key));
    const isIdle = (keys: readonly string[]) => {
      const left = new Set(keys);
      const others = Object.entries(document).filter(([key]) => !left.has(key));
      return deepEqual(
        read,
        record.readGiven(Object.fromEntries(others), () => {}),
      );
    };
    const unknown = Object.keys(document).filter((key) => !record.fields[key]);
    // Some may be other spellings of its properties. Thousands are looked at together first.
    const areIdle = isIdle(unknown);
    return Object.entries(document).flatMap(([key, value]) => {
      if (value === null || value === undefined) return [];
      if (!record.fields[key]) return areIdle || isIdle([key]) ? [`${place}: There is no property "${key}".`] : [];
      const inner = read[key];
      // What can't be read has a report of its own.
      if (inner === undefined)
        return isTemplate(value) || unread.has(key)
          ? []
          : [`${place}: "${key}" has an invalid value: ${quoted(value)}.`];
      if (isMap(value) && 'reactivePath' in value && record.fields[key].codec.structure?.[0] === 'written')
        return [`${place}: "${key}" can't have a "reactivePath". Only its "value" counts.`];
      const odd = oddTruth(record, key, value, state);
      if (odd !== undefined) return [`${place}: ${odd}`];
      if (Array.isArray(value) && value.length > 1 && recordTypeOf(inner))
        return [
          `${place}: "${key}" takes a single node, but has ${value.length}. Only the first is drawn. Put all of them into a "column".`,
        ];
      // What can't be read is missing in the list.
      if (Array.isArray(inner) && Array.isArray(value) && inner.length === value.length)
        return inner.flatMap((part, index) => this.idlePart(part, value[index], `${place}, ${key} ${index}`));
      return this.idlePart(inner, value, `${place}, ${key}`);
    });
  }

  private idlePart(inner: unknown, value: unknown, place: string): readonly string[] {
    const table = recordTypeOf(inner);
    if (!table || !isMap(value) || table.name === 'NodeDefinition') return [];
    this.parts.add(value);
    // A node that only its parent draws is read from its parameters.
    const isNode = isMap(value.parameters) && !table.fields.parameters;
    return this.idle(table, isNode ? (value.parameters as JsonMap) : value, place);
  }

  private stateOf(context: unknown): State | undefined {
    return isMap(context) ? this.states.get(word(context.id)) : undefined;
  }

  /** The properties that follow the state of a node that has none, or an entry that it lacks. */
  private lostPaths({ context, ...properties }: JsonMap): readonly string[] {
    const entries = this.stateOf(context);
    return Object.entries(properties).flatMap(([key, value]) => {
      if (!isMap(value) || !('reactivePath' in value)) return [];
      if (!context) return `"${key}" has a "reactivePath", but the node has no "context". Add one.`;
      return typeof value.reactivePath !== 'string' || entries?.has(value.reactivePath)
        ? []
        : `"${key}" follows the entry "${value.reactivePath}", but the state has no such entry.`;
    });
  }

  private lostRoutes(value: JsonMap): readonly string[] {
    const { type = 'navigation', url } = value;
    // What a web page has as its "url" opens nothing.
    const opensUrl = type === 'navigation' && !this.properties.has(value);
    return [opensUrl ? url : undefined, ...opening.map((key) => value[key])].flatMap((page) => this.lostRoute(page));
  }

  private lostRoute(page: unknown): readonly string[] {
    if (typeof page !== 'string') return [];
    const [path = ''] = page.split(/[?#]/);
    if (/^[\w-]+$/.test(path)) return [`There is no route "${path}". Routes begin with "/".`];
    const isLost = /^\/./.test(path) && path !== licensesPath && this.routes.size > 0 && !this.routes.has(path);
    return isLost ? [`There is no route "${path}". Add it to the "routes" of the configuration.`] : [];
  }

  private inTarget({ fromContext, expression, ...target }: JsonMap): readonly string[] {
    if (typeof fromContext === 'string')
      return fromContext.split(',').flatMap((id) => this.inTarget({ targetId: id.trim() }));
    const [id, path] = [target.targetId, target.path].map(word);
    const nodeId = isMap(target.widget) ? targetOf(target) : undefined;
    if (isMap(target.widget) && nodeId === undefined)
      return [`${nameOf(target.widget)}: The update has no "targetNodeId". Add the "nodeId" of the node to replace.`];
    // What is no text has a report of its own.
    if (typeof nodeId === 'string' && !this.nodeIds.has(nodeId))
      return [`No node has the "nodeId" "${nodeId}", so the update replaces nothing.`];
    const twins = this.twins.get(nodeId);
    if (twins) return [`${twins} have the same "nodeId" "${nodeId}". Only the last one is replaced.`];
    if (typeof id !== 'string') return [];
    const entries = this.states.get(id);
    if (!entries) return [`No page has had a state with the id "${id}".`];
    if (typeof path !== 'string') return [];
    const [, operand] = /^\[path:(.*)\]$/.exec(String(isMap(expression) ? expression.value : target.value)) ?? [];
    const lost = [path, operand].find((entry) => entry !== undefined && !entries.has(entry));
    if (lost !== undefined) return [`The state "${id}" has no entry "${lost}".`];
    if (isMap(expression)) {
      const idle = idleExpression(expression, path, entries.get(path));
      const isCounted = idle.length === 0 && this.counted.has(`${id}.${path}`);
      return isCounted ? zeroFrom(`The entry "${path}"`, expression.value) : idle;
    }
    if (!calculates(target)) return [];
    this.counted.add(`${id}.${path}`);
    return uncountable(target, entries);
  }
}

/** The "nodeId" of the node that an update replaces. Answers have two words for it. */
function targetOf({ targetNodeId, nodeId }: JsonMap): unknown {
  return word(targetNodeId ?? nodeId);
}

function mapsIn(list: unknown): readonly JsonMap[] {
  return Array.isArray(list) ? list.filter(isMap) : [];
}

/** Names may be written as numbers. */
function word(value: unknown): unknown {
  return typeof value === 'number' ? String(value) : value;
}

/** Nothing is chosen in a group whose value none of its buttons has. Groups of one button each share a value. */
function lostChoice({ radios, groupValue }: JsonMap): readonly string[] {
  // One that follows a state may have another value by then.
  const chosen = word(groupValue);
  if (!Array.isArray(radios) || radios.length < 2 || typeof chosen !== 'string' || chosen === '') return [];
  // Some have a value that pages say later, or that follows a state.
  const mayHave = (radio: unknown) => !isMap(radio) || isTemplate(radio) || isMap(radio.value);
  return radios.some((radio) => mayHave(radio) || word(radio.value) === chosen)
    ? []
    : [`"groupValue" is ${quoted(chosen)}, but no radio button has this value, so none is selected.`];
}

/** Whoever gives a box a width alone means a gap, and gets a page of free space. Some are meant to fill it. */
function highBox(node: JsonMap): readonly string[] {
  const { width, height, subtractBottomBar, child } = isMap(node.parameters) ? node.parameters : {};
  const isMeant = subtractBottomBar || (isMap(child) && child.type === 'customScrollView');
  const isHigh = node.type === 'sizedBox' && (width ?? undefined) !== undefined && (height ?? undefined) === undefined;
  return isHigh && !isMeant ? [`${nameOf(node)}: "height" is missing, so the box is as high as the screen.`] : [];
}

/** The bar without which nothing on the page leads back. Tabs have nothing below them. */
function hiddenWayBack(page: JsonMap): readonly string[] {
  const bar = nodesOf(page)
    .flat()
    .find(({ parameters }) => String((parameters as JsonMap).hideLogo) === 'true');
  const closes = /closePage|close_page|popScreen|navBottomBar/.test(JSON.stringify(page));
  return bar && !closes
    ? [`${nameOf(bar)}: "hideLogo" also hides the back button. Remove it, or add another button that closes the page.`]
    : [];
}

/** Whether the component would be another one without this property. Who writes what holds anyway has made no mistake. */
function countsAsOlder(definition: RecordType<Fields>, older: Older, parameters: JsonMap, key: string): boolean {
  const fallback = older.record.defaults[key];
  const isUsual = fallback !== undefined && deepEqual(older.record.readGiven(parameters, () => {})[key], fallback);
  if (isUsual && !definition.fields[key]) return true;
  const read = (given: JsonMap) => {
    try {
      return readMerged(definition, older, given, () => {});
    } catch {
      return undefined;
    }
  };
  const all = read(parameters);
  const others = Object.entries(parameters).filter(([name]) => name !== key);
  // What can't be read at all has a report of its own.
  return !all || !deepEqual(all, read(Object.fromEntries(others)));
}

/** Pages say later what stands there. */
function isTemplate(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return 'templateVariableName' in value || Object.values(value).some(isTemplate);
}

/** What an entry, which begins with `first`, doesn't become. */
function idleExpression({ operation, value }: JsonMap, path: unknown, first: unknown): readonly string[] {
  if (typeof operation !== 'string') return [];
  if (!(operation in assignments))
    return [
      `"${operation}" can't change an entry. Calculate in "mathematicalReactions", and store the result with "set".`,
    ];
  const isWritten = operation === 'set' && value !== undefined && !/^\[(path|var):/.test(String(value));
  const isLost = isWritten && assignments.set?.(first, value, []) === undefined;
  return isLost ? [`The entry "${path}" stays as it is, because ${quoted(value)} has another type.`] : [];
}

function lostIcon({ iconName: name, iconFontFamily: family = 'PavoIcons' }: JsonMap): readonly string[] {
  if (typeof name !== 'string' || name === '' || family !== 'PavoIcons' || iconFor(name)) return [];
  return [`There is no icon "${name}".`];
}

const advisor = new Advisor();
/** What was said last about the answers of each address. Many come again and again. */
const told = new Map<string, string>();

/** Tells the console what is idle in an answer of the backend, or why it can't be read. */
export async function advise(exchange: Exchange, routes: readonly JsonMap[], covers: boolean): Promise<void> {
  const { method, url } = exchange.request;
  const fault = unreadable(exchange);
  const all = fault
    ? [fault]
    : [
        ...lostLetters(exchange.text),
        ...(await advisor.adviceOn(map.read(parseJson(exchange.text || '{}')), routes, covers)),
      ];
  const name = `${method} ${url.origin}${url.pathname}`;
  if (told.get(name) === all.join()) return;
  told.set(name, all.join());
  const place = url.origin === location.origin ? url.pathname : url.origin + url.pathname;
  for (const advice of all) console.warn(`${place}: ${advice}`);
}
