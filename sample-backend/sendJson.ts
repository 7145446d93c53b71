/*
 * Ends a response with a document as JSON, `{}` by default.
 */
import type { ServerResponse } from 'node:http';

export function sendJson(response: ServerResponse, status: number, document: object = {}): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(document));
}
