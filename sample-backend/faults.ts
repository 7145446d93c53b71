import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import type { ShopRequest } from './shopRequest';

/** Simulates a problem of the backend, such as "slow". Returns true if the caller must not send a response any more. */
export async function simulateFault(fault: string | undefined, response: ServerResponse): Promise<boolean> {
  const send = (status: number, type: string, content = '') => {
    response.writeHead(status, { 'content-type': type }).end(content);
    return true;
  };
  switch (fault) {
    case 'slow':
      await wait(3000);
      return false;
    // The request gets no response at all.
    case 'never':
      return true;
    case 'error':
      return send(500, 'application/json');
    // A web page instead of JSON. Public networks respond like this until somebody has signed in to them.
    case 'page':
      return send(200, 'text/html', '<h1>Welcome to the hotel network</h1>');
    // The first half of a document.
    case 'broken':
      return send(200, 'application/json', '{"render": [{"type": "pa');
    case 'signedOut':
      return send(401, 'text/plain');
    default:
      return false;
  }
}

/** The faults to simulate, by a part of the request's path. */
let faults: Readonly<Record<string, string>> = {};

/**
 * GET /api/faults?token=error&flags=slow simulates the fault "error" for requests whose path contains "/token", and
 * "slow" for "/flags". Each call replaces all earlier faults.
 */
export function setFaults({ fields }: Pick<ShopRequest, 'fields'>): string {
  faults = fields;
  return JSON.stringify({ faults });
}

export function findFaultToSimulate(path: string): string | undefined {
  if (path === '/api/faults') return undefined;
  return Object.entries(faults).find(([part]) => path.includes(`/${part}`))?.[1];
}
