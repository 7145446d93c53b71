import { emptyResult } from '../../engine/actions/response';
import type { Texts } from '../../network/parts';
import { mapOf, text } from '../../records/kinds';
import { type Fields, type Of, type RecordType, record } from '../../records/record';
import type { ActionAnswer, ActionRequest, AppParts, Handler } from './handler';

/** Something that pages can ask the app for by its name. */
export interface AppAction {
  readonly table: RecordType<Fields>;
  readonly run: Handler;
}

type Run<F extends Fields> = (parameters: Of<RecordType<F>>, app: AppParts, request: ActionRequest) => ActionAnswer;

/** An action with the table of its parameters. It doesn't run without those that it requires. */
export function action<F extends Fields>(fields: F, run: Run<F>): AppAction {
  const table = record('', fields);
  return {
    table,
    async run(request, app) {
      let isWhole = true;
      const given = table.given(withOthers(request.own, fields), (key, error) => {
        app.report(error);
        if (fields[key]?.required) isWhole = false;
      });
      return isWhole ? run({ ...table.defaults, ...given }, app, request) : emptyResult;
    },
  };
}

/** A field of this kind has the name "*". It gets all parameters that have no field of their own. */
export const others = () => mapOf(text)({});

function withOthers(parameters: Texts = {}, fields: Fields): object {
  if (!('*' in fields)) return parameters;
  return { ...parameters, '*': Object.fromEntries(Object.entries(parameters).filter(([key]) => !(key in fields))) };
}
