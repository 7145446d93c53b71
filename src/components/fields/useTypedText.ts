import { useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import { type JsonMap, reportAt } from '../../records/codecs';
import type { Sent } from '../input';
import { useQuietInput } from '../input';
import { useReport } from '../useMistake';
import { checkOf } from './faults';
import { formatOf } from './formatters';
import type { KeyboardType } from './keyboard';
import { type TextRules, TypedText } from './typedText';
import { useFormField } from './useFormField';

interface Options<P> extends Omit<TextRules, 'format' | 'check'> {
  /** The property of the document that holds the first text. */
  readonly property: keyof P & string;
  /** What holds in its place, where there is such a thing. */
  readonly provided?: string | undefined;
  /** How the text is sent. */
  readonly write: (text: string) => Sent;
  readonly inputFormatters?: readonly JsonMap[] | undefined;
  readonly validators?: readonly JsonMap[] | undefined;
  readonly allowEmoji: boolean;
  readonly maxLength?: number | undefined;
  readonly keyboardType?: KeyboardType | undefined;
  /** It is a password. */
  readonly obscure?: boolean | undefined;
}

/** What is typed with these is no text in which digits are part of the words. */
const numeric: ReadonlySet<KeyboardType> = new Set(['number', 'phone', 'datetime']);

/** The text of a field: `<input ref={typed.attach} />`. The field is drawn again when another fault shows. */
export function useTypedText<P>(self: Self<P>, options: Options<P>): TypedText {
  const { property, provided, write, inputFormatters, validators, allowEmoji, maxLength, ...rest } = options;
  const { keyboardType = 'text', obscure: isSecret } = options;
  const isNumber = numeric.has(keyboardType);
  const scope = useNodeScope();
  const report = useReport(self);
  const format = useMemo(
    () => formatOf(inputFormatters, { allowEmoji, maxLength }, reportAt('inputFormatters', report)),
    [inputFormatters, allowEmoji, maxLength, report],
  );
  const check = useMemo(
    () => checkOf(validators, { isNumber, isSecret }, reportAt('validators', report)),
    [validators, isNumber, isSecret, report],
  );
  const value = useQuietInput(self, (now) => provided ?? String(now[property] ?? ''), write, {
    isText: true,
    isSecret,
  });
  const rules = { ...rest, format, check };
  const [typed] = useState(() => new TypedText(value, rules));
  const state = scope.states.find(self.context?.id);
  const path = self.pathOf(property);
  useLayoutEffect(() => (state && path !== undefined ? typed.follow(state, path) : undefined), [typed, state, path]);
  useLayoutEffect(() => {
    typed.rules = rules;
    typed.value = value;
    typed.refresh();
  });
  useLayoutEffect(() => scope.outbox.leaveListeners.add(typed.leave), [scope, typed]);
  useFormField(typed);
  useSyncExternalStore(typed.subscribe, () => typed.fault);
  return typed;
}
