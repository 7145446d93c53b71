import { request as ask, createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Stands between a phone and the app: it can leave all requests without an answer, and change the app on its way. */
export async function badNetwork(app: string) {
  const network = { answers: true, change: (page: string) => page };
  const server = createServer((request, response) => {
    if (!network.answers) return;
    const { method, url, headers } = request;
    // Only an answer that isn't packed can be changed.
    const plain = { ...headers, 'accept-encoding': 'identity' };
    const passedOn = ask(app + url, { method, headers: plain }, (answer) => {
      const isPage = answer.headers['content-type']?.startsWith('text/html');
      response.writeHead(answer.statusCode ?? 502, answer.headers);
      if (isPage) void text(answer).then((page) => response.end(network.change(page)));
      else answer.pipe(response);
    });
    passedOn.on('error', () => response.destroy());
    request.pipe(passedOn);
  });
  await new Promise<void>((resolve) => server.listen(0, resolve));
  const { port } = server.address() as AddressInfo;
  return Object.assign(network, {
    address: `http://localhost:${port}`,
    close() {
      server.closeAllConnections();
      server.close();
    },
  });
}

async function text(parts: AsyncIterable<Buffer>): Promise<string> {
  let all = '';
  for await (const part of parts) all += part;
  return all;
}
