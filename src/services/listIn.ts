import { parseJson } from '../records/values';

/** The list that a text holds as JSON; an empty one when it holds anything else. */
export function listIn(text = ''): readonly unknown[] {
  try {
    const list = parseJson(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}
