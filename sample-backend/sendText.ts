import type { OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { gzipSync } from 'node:zlib';

/** Sends a text, compressed if the client accepts that. Compression makes texts about three times smaller. */
export function sendCompressedIfAccepted(
  response: ServerResponse,
  status: number,
  headers: OutgoingHttpHeaders,
  content: string | Buffer,
): void {
  const acceptsGzip = /\bgzip\b/.test(String(response.req.headers['accept-encoding']));
  if (acceptsGzip) response.writeHead(status, { ...headers, 'content-encoding': 'gzip' }).end(gzipSync(content));
  else response.writeHead(status, headers).end(content);
}
