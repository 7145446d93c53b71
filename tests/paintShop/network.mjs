// A proxy between the app and the shop that acts as a bad network: it delays, reorders and loses requests and
// responses.
import http from 'node:http';
import { buffer } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

const shorten = (text) => (text.length > 300 ? `${text.slice(0, 300)} ...` : text);

/** Starts the proxy. Requests pass unchanged until `chooseFate` is replaced. */
export async function startBadNetwork(shopUrl, log) {
  const network = {
    /**
     * Decides what happens to a request. `beforeMs` delays the request, and `afterMs` its response. `lost` says whether
     * the "request" or the "response" gets lost. With a `status`, the app gets this error instead of the response.
     */
    chooseFate: (_request) => ({}),
    isDown: false,
    pendingRequests: 0,
    lastResponseAt: Date.now(),
  };

  function forward({ method, headers, url }, body) {
    return new Promise((resolve, reject) => {
      const request = http.request(shopUrl + url, { method, headers }, async (response) => {
        resolve({ status: response.statusCode, headers: response.headers, body: await buffer(response).catch(reject) });
      });
      request.on('error', reject).end(body);
    });
  }

  /** Returns the response for the app, or undefined if the request or its response is lost. */
  async function forwardOrLose(request, body) {
    const { beforeMs = 0, afterMs = 0, lost, status } = network.chooseFate(request);
    const name = shorten(`${request.method} ${request.url} ${body}`);
    log(`   > ${name}`);
    await wait(beforeMs);
    if (lost === 'request' || network.isDown) return log(`   x lost request: ${name}`);
    if (status) return { status, headers: { 'content-type': 'text/html' } };
    log(`   = the shop receives ${name}`);
    const response = await forward(request, body);
    await wait(afterMs);
    if (lost === 'response' || network.isDown) return log(`   x lost response: ${name}`);
    log(`   < ${response.status} ${name}`);
    return response;
  }

  /** Sends what `send` returns to the app, and nothing if the request or its response is lost. */
  async function answerWith(send, request, response) {
    const body = await buffer(request);
    // When the test has ended, the shop is stopped and the request fails.
    const answer = await send(request, body).catch(() => undefined);
    if (answer) response.writeHead(answer.status, answer.headers).end(answer.body);
  }

  const server = http.createServer(async (request, response) => {
    // Only requests to the shop can get lost. The app's own files always arrive.
    const isFile = !request.url.startsWith('/api/');
    if (isFile) return answerWith(forward, request, response);
    const connectionEnd = new Promise((resolve) => response.on('close', resolve));
    network.pendingRequests++;
    await answerWith(forwardOrLose, request, response);
    // A lost request counts as pending until the app gives up and closes the connection.
    await connectionEnd;
    network.pendingRequests--;
    network.lastResponseAt = Date.now();
  });
  await new Promise((resolve) => server.listen(0, resolve));
  network.url = `http://localhost:${server.address().port}`;
  /** Waits until no request has been pending for 4 seconds. */
  network.waitUntilQuiet = async () => {
    // The app sends an amount a second after the last tap.
    await wait(1500);
    const isQuiet = () => network.pendingRequests === 0 && Date.now() - network.lastResponseAt >= 4000;
    do await wait(200);
    while (!isQuiet());
  };
  network.stop = () => {
    server.closeAllConnections();
    server.close();
  };
  return network;
}
