import { type ActionCall, isInternal } from '../../engine/actions/call';
import { interactionKind } from '../../engine/actions/interactions';
import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import { isMap } from '../../records/kinds';
import { loadFragment } from './fragment';
import type { AppParts, Handler } from './handler';
import { handlers } from './handlers';
import { callBackend } from './loading';
import { openPage } from './opening';

export interface ActionLogEntry {
  readonly call: ActionCall;
  readonly name: string;
  readonly startedAt: Date;
  readonly milliseconds: number;
}

const logLength = 50;

/** Takes every call that leaves a page to the code that answers it. It always gives a result. */
export class ActionDispatcher {
  /** The latest calls, oldest first. */
  readonly log: ActionLogEntry[] = [];

  constructor(private readonly app: AppParts) {}

  readonly dispatch = async (call: ActionCall): Promise<ActionResult> => {
    if (call.url === '') return emptyResult;
    const { analyticsData, analyticsDataSuccess, ...parameters } = call.parameters;
    this.track(analyticsData);
    const result = await this.run({ ...call, parameters });
    this.track(result.failed ? parameters.analyticsDataFail : analyticsDataSuccess);
    return result;
  };

  private async run(call: ActionCall): Promise<ActionResult> {
    const handler = handlerFor(call);
    if (!handler) {
      this.app.report(new Error(`Nothing answers the action "${call.url}".`));
      return failedResult;
    }
    const startedAt = new Date();
    const start = performance.now();
    let result: ActionResult = failedResult;
    try {
      const { url: target, type: method, parameters, secretKeys, page } = call;
      result = (await handler({ target, method, parameters, secretKeys, page }, this.app)) ?? emptyResult;
    } catch (error) {
      this.app.report(error);
    }
    if (result.offline || result.failed) this.app.engine.applyReactions(call.reactions);
    const milliseconds = Math.trunc(performance.now() - start);
    this.log.push({ call: masked(call), name: interactionKind(call), startedAt, milliseconds });
    if (this.log.length > logLength) this.log.shift();
    return result;
  }

  /** Sends the event that an action's parameters describe: {"name": "...", "data": {...}}. */
  private track(description = ''): void {
    if (description === '') return;
    try {
      const { name, data } = JSON.parse(description);
      if (name && isMap(data) && Object.keys(data).length > 0) this.app.track(name, data);
    } catch (error) {
      this.app.report(error);
    }
  }
}

/** An action that has a handler of its own gets it, whatever its type. */
function handlerFor({ url, type, paginated }: ActionCall): Handler | undefined {
  if (Object.hasOwn(handlers, url)) return handlers[url];
  if (paginated) return loadFragment;
  if (type === 'navigation') return openPage;
  return isInternal(url) ? undefined : callBackend;
}

function masked(call: ActionCall): ActionCall {
  const hidden = call.secretKeys.filter((key) => Object.hasOwn(call.parameters, key)).map((key) => [key, '•••']);
  return { ...call, parameters: { ...call.parameters, ...Object.fromEntries(hidden) } };
}
