import type { ActionCall } from '../../engine/actions/actionCall';
import { CompanionParameters } from '../../engine/actions/callParameters';
import type { Execute } from '../../engine/actions/callQueue';
import {
  type ActionResult,
  emptyResult,
  failedResult,
  unansweredResult,
  unreachedResult,
} from '../../engine/actions/response';
import { isAppActionUrl } from '../../engine/actions/roles';
import { ChunkLoadError } from '../../platform/loadChunk';
import { isMap, type JsonMap } from '../../records/codecs';
import type { AppServices } from '../appServices';
import type { ActionHandler } from './actionHandler';
import { handlers } from './actionHandlers';
import type { AppAction } from './appAction';
import { callBackend } from './loadPage';
import { loadPagePart } from './loadPagePart';
import { mergeIntoLastCallAsJsonList } from './mergeCalls';
import { openPageOrSite } from './openPage';

/**
 * Runs the actions that a page starts, each with its own handler. Every action has a result, even if its handler throws
 * an error.
 */
export class ActionDispatcher {
  private readonly handlers: Readonly<Record<string, ActionHandler>>;

  constructor(
    private readonly app: AppServices,
    /** App actions to add to the standard ones, for builds that need more. */
    additionalActions: Readonly<Record<string, AppAction>> = {},
    /** Called when a call has finished. Used by the developer tools. */
    private readonly onResult?: (call: ActionCall, startedAt: Date) => void,
  ) {
    const additionalHandlers = Object.entries(additionalActions).map(([name, { run }]) => [name, run]);
    this.handlers = { ...handlers, ...Object.fromEntries(additionalHandlers) };
  }

  readonly dispatch: Execute = async (calls) => {
    const events = calls.map(({ parameters }) => CompanionParameters.read(parameters, this.app.report));
    for (const { analyticsData } of events) this.trackEventEvenIfTurnedOff(analyticsData);
    const results = await this.runMergedOrOneByOne(calls.map(omitEvents));
    for (const [index, { analyticsDataFail, analyticsDataSuccess }] of events.entries()) {
      this.trackEventEvenIfTurnedOff(results[index]?.outcome === 'done' ? analyticsDataSuccess : analyticsDataFail);
    }
    return results;
  };

  /**
   * Runs calls with the same URL, and so with the same handler. If they are backend requests that have waited in a
   * queue, they are sent as one request. All other calls, such as app actions, run one by one.
   */
  private async runMergedOrOneByOne(calls: readonly ActionCall[]): Promise<readonly ActionResult[]> {
    const last = calls.at(-1);
    if (!last || last.url === '') return calls.map(() => emptyResult);
    const handler = this.findRegisteredOrDefaultHandler(last);
    const areQueuedRequests = handler === callBackend && last.queue !== undefined;
    return areQueuedRequests ? this.sendMergedAndAnswerLastCall(calls) : this.runOneByOne(calls, handler);
  }

  private async runOneByOne(
    calls: readonly ActionCall[],
    handler: ActionHandler | undefined,
  ): Promise<readonly ActionResult[]> {
    const results: ActionResult[] = [];
    for (const call of calls) {
      // Many actions reload the page at their end, but only the last one needs to.
      const anotherCallFollows = call !== calls.at(-1);
      results.push(await this.runHandlerAndReportErrors(handler, call, { anotherCallFollows }));
    }
    return results;
  }

  /**
   * Sends several calls as one request. Only the last call gets the whole result, so that effects such as opening a
   * page happen once.
   */
  private async sendMergedAndAnswerLastCall(calls: readonly ActionCall[]): Promise<readonly ActionResult[]> {
    const result = await this.runHandlerAndReportErrors(callBackend, mergeIntoLastCallAsJsonList(calls));
    const { outcome, offline } = result;
    const resultWithoutEffects = { ...emptyResult, outcome, offline };
    return calls.map((call) => (call === calls.at(-1) ? result : resultWithoutEffects));
  }

  /** Finds the handler for a call. An app action is found by its name, whatever its type is. */
  private findRegisteredOrDefaultHandler({ url, type, paginated }: ActionCall): ActionHandler | undefined {
    if (Object.hasOwn(this.handlers, url)) return this.handlers[url];
    if (paginated) return loadPagePart;
    if (type === 'navigation') return openPageOrSite;
    return isAppActionUrl(url) ? undefined : callBackend;
  }

  /** Runs one call. If this throws an error, the error is reported, and the result is a failure. */
  private async runHandlerAndReportErrors(
    handler: ActionHandler | undefined,
    call: ActionCall,
    { anotherCallFollows = false } = {},
  ): Promise<ActionResult> {
    if (!handler) {
      this.app.report(new Error(`There is no action "${call.url}".`));
      return failedResult;
    }
    const startedAt = new Date();
    const request = { ...call, sendsParametersAsList: call.queue !== undefined, anotherCallFollows };
    const result = await handler(request, this.app).catch((error) => {
      this.app.report(error);
      return createFailure(error);
    });
    this.onResult?.(call, startedAt);
    return result ?? emptyResult;
  }

  /**
   * Reports the analytics event that an action's parameters describe: {"name": "...", "data": {...}}. The event is
   * reported even if the shop's settings turn product analytics off.
   */
  private trackEventEvenIfTurnedOff({ name, data }: JsonMap = {}): void {
    const isEvent = typeof name === 'string' && name && isMap(data) && Object.keys(data).length > 0;
    if (isEvent) this.app.track(name, data, { evenIfTurnedOff: true });
  }
}

/** Returns the result of an action that has thrown this error. Missing code of the app counts as a network failure. */
function createFailure(error: unknown): ActionResult {
  if (!(error instanceof ChunkLoadError)) return failedResult;
  return error.retry ? unreachedResult : unansweredResult;
}

/**
 * Removes the analytics events from the parameters, so that they aren't sent to the backend. Only `analyticsDataFail`
 * is still sent.
 */
function omitEvents(call: ActionCall): ActionCall {
  const { analyticsData, analyticsDataSuccess, ...parameters } = call.parameters;
  return { ...call, parameters };
}
