import { prependHouseName, type Values } from './shopDocuments';

/** A new value of a control, or a press of the button "order" or "add". */
export interface Change {
  /** For a new value: the name under which the shop stores the value. For a button press: the name of the button. */
  readonly name: string;
  readonly value: string;
  /** Identifies the change in logs and maps. Examples: "cola,3" and "order,7". */
  readonly id: string;
  /** All parameters that the app has sent with the change. */
  readonly parameters: Values;
}

export function toChangeId(name: string, value: string): string {
  return `${name},${value}`;
}

/** Reads a change from the URL and the parameters of its request. */
export function parseControlChangeOrOrder(url: string, parameters: Values): Change {
  const { identifier, quantity, key, house } = parameters;
  const createChange = (name = '', value = '') => ({ name, value, id: toChangeId(name, value), parameters });
  if (url === '/amount') return createChange(identifier, quantity);
  if (url === '/add') return createChange('add', key);
  const controlName = url.slice(1);
  if (controlName === 'order') return createChange('order', parameters.order);
  return createChange(prependHouseName(controlName, house), parameters[controlName] ?? parameters.value);
}
