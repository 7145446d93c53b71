import type { ActionCall } from '../../engine/actions/call';
import type { ActionResult } from '../../engine/actions/response';
import { hasBody } from '../../network/network';
import type { Texts } from '../../network/parts';
import { isMap, type JsonMap } from '../../records/kinds';
import { plainText } from '../../records/values';
import { type Handler, isOn, withoutSecrets } from './handler';
import { sentParameters, updatePageParameters } from './loading';

/*
 * Actions that have waited in a queue together go to the backend as one: it expects a list of their parameters under
 * "agregated", as it spells it. Documents, too, may give an action of the app such a list.
 */

/** One call to the backend for all of these. */
export function together(calls: readonly ActionCall[]): ActionCall {
  const isHidden = calls.every(({ type }) => hasBody(type));
  const sets = calls.map((call) => sentParameters(isHidden ? call.parameters : withoutSecrets(call)));
  const agregated = JSON.stringify(sets);
  const steering = ['forceUpdate', 'silentLogout'].filter((key) => calls.some((call) => isOn(call.parameters[key])));
  return {
    ...(calls.at(-1) as ActionCall),
    parameters: { agregated, ...Object.fromEntries(steering.map((key) => [key, 'true'])) },
    secretKeys: isHidden && calls.some(({ secretKeys }) => secretKeys.length > 0) ? ['agregated'] : [],
  };
}

/**
 * Lets an action of the app take its parameters one set after the other. The page loads again once: after the last set,
 * if no other call follows.
 */
export function each(handler: Handler, isFollowed: boolean): Handler {
  return async (request, app) => {
    const { agregated, ...own } = request.parameters ?? {};
    const sets = agregated === undefined || agregated === 'true' ? [own] : setsIn(agregated);
    const inList = request.inList || agregated !== undefined;
    let result: ActionResult | undefined;
    for (const [index, set] of sets.entries()) {
      const isLast = !isFollowed && index === sets.length - 1;
      if (!isLast && handler === updatePageParameters) continue;
      const parameters = isLast ? set : { ...set, shouldUpdate: 'false' };
      result = await handler({ ...request, parameters, inList }, app);
    }
    return result;
  };
}

function setsIn(agregated: string): readonly Texts[] {
  const list = JSON.parse(agregated);
  if (!Array.isArray(list)) throw new Error('"agregated" is no list.');
  return list.map((item) => (isMap(item) ? texts(item) : {}));
}

/** The values as texts. Null becomes the empty text. */
export function texts(values: JsonMap): Texts {
  return Object.fromEntries(
    Object.entries(values).map(([key, value]) => [key, value === null ? '' : plainText(value)]),
  );
}
