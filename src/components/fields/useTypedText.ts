import { useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import type { JsonMap } from '../../records/kinds';
import { checkOf } from './faults';
import { formatOf } from './formatters';
import { type TextRules, TypedText } from './TypedText';
import { useFormField } from './useFormField';

interface Options extends Omit<TextRules, 'format' | 'check'> {
  /** The property of the document that holds the first text, and its value now. */
  readonly property: string;
  readonly given: string | undefined;
  readonly inputFormatters?: readonly JsonMap[] | undefined;
  readonly validators?: readonly JsonMap[] | undefined;
  readonly allowEmoji: boolean;
  readonly maxLength?: number | undefined;
}

/** The text of a field: `<input ref={typed.attach} />`. The field is drawn again when another fault shows. */
export function useTypedText(self: Self, options: Options): TypedText {
  const { property, given = '', inputFormatters, validators, allowEmoji, maxLength, ...rest } = options;
  const scope = useNodeScope();
  const format = useMemo(
    () =>
      formatOf(inputFormatters, { allowEmoji, maxLength }, (error) => scope.report({ type: 'inputFormatters', error })),
    [inputFormatters, allowEmoji, maxLength, scope],
  );
  const check = useMemo(
    () => checkOf(validators, (error) => scope.report({ type: 'validators', error })),
    [validators, scope],
  );
  const rules = { ...rest, format, check };
  const [typed] = useState(() => new TypedText(given, rules, scope));
  const id = self.context?.id;
  const path = self.pathOf(property);
  useLayoutEffect(() => (path === undefined ? undefined : typed.follow(id, path)), [typed, id, path]);
  useLayoutEffect(() => {
    typed.rules = rules;
    typed.give(given);
  });
  useFormField(typed);
  useSyncExternalStore(typed.subscribe, () => typed.fault);
  return typed;
}
