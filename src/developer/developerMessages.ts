import type { ActionItem } from '../engine/actions/response';
import { type JsonMap, map, mapOf, text } from '../records/codecs';
import { record } from '../records/record';

const Message = record('DeveloperMessage', { type: text(''), action: text(''), parameters: mapOf(text)({}) });

interface DeveloperMessageHandlers {
  readonly run: (action: ActionItem) => void;
  readonly showNumber: (value: number) => void;
  readonly report: (error: unknown) => void;
}

/**
 * Runs actions that other pages of the same origin, or their consoles, send on the channel "developer": {"type":
 * "navigation", "action": "/cart"}. The action "debug/7" shows the number 7 on the overlay.
 */
export function subscribeToDeveloperMessages({ run, showNumber, report }: DeveloperMessageHandlers): () => void {
  const channel = new BroadcastChannel('developer');
  channel.onmessage = ({ data }: MessageEvent<unknown>) => {
    try {
      const { type, action, parameters } = Message.read(map.read(data) as JsonMap);
      if (action.startsWith('debug')) showNumber(parseNumberAtEnd(action));
      else run({ type: type || 'get', action, parameters });
    } catch (error) {
      report(error);
    }
  };
  return () => channel.close();
}

function parseNumberAtEnd(action: string): number {
  const value = Number(action.replace(/^.*\//, ''));
  if (!Number.isInteger(value)) throw new Error(`"${action}" doesn't end with a whole number, such as "debug/7".`);
  return value;
}
