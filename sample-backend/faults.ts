import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import type { ShopRequest } from './shopRequest';

/**
 * Lets a request with the field "answer" meet a bad backend: "slow" takes three seconds, "never" takes for ever,
 * "error" is a 500 without a body, "page" (not JSON) a web page, "broken" half a document, "signedOut" a bare 401.
 */
export async function simulateFault(fault: string | undefined, response: ServerResponse): Promise<boolean> {
  const send = (status: number, type: string, content = '') => {
    response.writeHead(status, { 'content-type': type }).end(content);
    return true;
  };
  switch (fault) {
    case 'slow':
      await wait(3000);
      return false;
    case 'never':
      return true;
    case 'error':
      return send(500, 'application/json');
    case 'page':
      return send(200, 'text/html', '<h1>Welcome to the hotel network</h1>');
    case 'broken':
      return send(200, 'application/json', '{"render": [{"type": "pa');
    case 'signedOut':
      return send(401, 'text/plain');
    default:
      return false;
  }
}

/** Each part of an address with the fault that it has. */
let faults: Readonly<Record<string, string>> = {};

/**
 * GET /api/faults?token=error&flags=slow gives those faults to all requests whose address holds "/token" or "/flags",
 * until it is called again.
 */
export function setFaults({ fields }: Pick<ShopRequest, 'fields'>): string {
  faults = fields;
  return JSON.stringify({ faults });
}

export function findFaultFor(path: string): string | undefined {
  if (path === '/api/faults') return undefined;
  return Object.entries(faults).find(([part]) => path.includes(`/${part}`))?.[1];
}
