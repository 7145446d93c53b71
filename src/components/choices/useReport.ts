import { useNodeScope } from '../../engine/nodes/component';
import type { Trigger } from '../../engine/nodes/settle';

/** Adds what a control holds to what the page sends, then runs the control's action. */
export function useReport() {
  const { inputValues } = useNodeScope();
  return (action: Trigger | undefined, values: Readonly<Record<string, string>>, input: string): void => {
    inputValues.add({ ...action?.parameters, ...values });
    action?.(values, input);
  };
}
