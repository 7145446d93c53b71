import type { ActionCall } from '../../engine/actions/call';
import { CompanionParameters } from '../../engine/actions/callParameters';
import type { Execute } from '../../engine/actions/queue';
import {
  type ActionResult,
  emptyResult,
  failedResult,
  unansweredResult,
  unreachedResult,
} from '../../engine/actions/response';
import { isInternal } from '../../engine/actions/roles';
import { ChunkLoadError } from '../../platform/loadChunk';
import { isMap, type JsonMap } from '../../records/codecs';
import type { AppParts } from '../parts';
import type { AppAction } from './action';
import { loadFragment } from './fragment';
import type { Handler } from './handler';
import { handlers } from './handlers';
import { callBackend } from './loading';
import { openPage } from './opening';
import { together } from './together';

/** Takes every call that leaves a page to the code that answers it. It always gives a result. */
export class ActionDispatcher {
  private readonly handlers: Readonly<Record<string, Handler>>;

  constructor(
    private readonly app: AppParts,
    /** What this build answers besides. */
    more: Readonly<Record<string, AppAction>> = {},
    /** Only developers look at what pages ask for, and how long it takes. */
    private readonly onAnswer?: (call: ActionCall, startedAt: Date) => void,
  ) {
    this.handlers = { ...handlers, ...Object.fromEntries(Object.entries(more).map(([name, { run }]) => [name, run])) };
  }

  readonly dispatch: Execute = async (calls) => {
    const events = calls.map(({ parameters }) => CompanionParameters.read(parameters, this.app.report));
    for (const { analyticsData } of events) this.track(analyticsData);
    const results = await this.run(calls.map(withoutEvents));
    for (const [index, { analyticsDataFail, analyticsDataSuccess }] of events.entries()) {
      this.track(results[index]?.outcome === 'done' ? analyticsDataSuccess : analyticsDataFail);
    }
    return results;
  };

  private async run(calls: readonly ActionCall[]): Promise<readonly ActionResult[]> {
    const last = calls.at(-1);
    if (!last || last.url === '') return calls.map(() => emptyResult);
    const handler = this.handlerFor(last);
    if (handler === callBackend && last.queue !== undefined) {
      const result = await this.runOne(together(calls), handler);
      // What the answer asks for is done once.
      const { outcome, offline } = result;
      const rest = { ...emptyResult, outcome, offline };
      return calls.map((call) => (call === last ? result : rest));
    }
    const results: ActionResult[] = [];
    for (const call of calls) results.push(await this.runOne(call, handler, call !== last));
    return results;
  }

  /** An action that has a handler of its own gets it, whatever its type. */
  private handlerFor({ url, type, paginated }: ActionCall): Handler | undefined {
    if (Object.hasOwn(this.handlers, url)) return this.handlers[url];
    if (paginated) return loadFragment;
    if (type === 'navigation') return openPage;
    return isInternal(url) ? undefined : callBackend;
  }

  private async runOne(call: ActionCall, handler: Handler | undefined, isFollowed = false): Promise<ActionResult> {
    if (!handler) {
      this.app.report(new Error(`There is no action "${call.url}".`));
      return failedResult;
    }
    const startedAt = new Date();
    let result: ActionResult = failedResult;
    try {
      const request = { ...call, inList: call.queue !== undefined, isFollowed };
      result = (await handler(request, this.app)) ?? emptyResult;
    } catch (error) {
      this.app.report(error);
      // The network has no answer either when it is a part of the app that doesn't come.
      if (error instanceof ChunkLoadError) result = error.retry ? unreachedResult : unansweredResult;
    }
    this.onAnswer?.(call, startedAt);
    return result;
  }

  /** Sends the event that an action's parameters describe: {"name": "...", "data": {...}}. The shop wants it in any case. */
  private track({ name, data }: JsonMap = {}): void {
    const isEvent = typeof name === 'string' && name && isMap(data) && Object.keys(data).length > 0;
    if (isEvent) this.app.track(name, data, true);
  }
}

/** The events that go with a call are the app's business. */
function withoutEvents(call: ActionCall): ActionCall {
  const { analyticsData, analyticsDataSuccess, ...parameters } = call.parameters;
  return { ...call, parameters };
}
