/** The list that a text holds as JSON; an empty one when it holds anything else. */
export function listIn(text = ''): readonly unknown[] {
  try {
    const list = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}
