// A proxy between the app and the shop that acts as a bad network: it delays, reorders and loses requests and
// responses.
import http from 'node:http';
import { buffer } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

const shorten = (words) => (words.length > 300 ? `${words.slice(0, 300)} ...` : words);

/** Starts the proxy. Requests pass unchanged until `chooseFate` is replaced. */
export async function startBadNetwork(shopUrl, log) {
  const network = {
    /**
     * Decides about each request: the delay in milliseconds `before` it reaches the shop and `after` that, whether its
     * "question" (the request) or its "answer" (the response) is `lost`, or an error `status` to return instead.
     */
    chooseFate: (_request) => ({}),
    isDown: false,
    pendingRequests: 0,
    lastResponseAt: Date.now(),
  };

  function requestFromShop({ method, headers, url }, body) {
    return new Promise((done, fail) => {
      const question = http.request(shopUrl + url, { method, headers }, async (answer) => {
        done({ status: answer.statusCode, headers: answer.headers, body: await buffer(answer).catch(fail) });
      });
      question.on('error', fail).end(body);
    });
  }

  /** Returns the response for the app, or undefined if the request or its response is lost. */
  async function forwardOrLose(request, body) {
    const { before = 0, after = 0, lost, status } = network.chooseFate(request);
    const name = shorten(`${request.method} ${request.url} ${body}`);
    log(`   > ${name}`);
    await wait(before);
    if (lost === 'question' || network.isDown) return log(`   x lost on the way: ${name}`);
    if (status) return { status, headers: { 'content-type': 'text/html' } };
    log(`   = the shop hears ${name}`);
    const answer = await requestFromShop(request, body);
    await wait(after);
    if (lost === 'answer' || network.isDown) return log(`   x the answer got lost: ${name}`);
    log(`   < ${answer.status} ${name}`);
    return answer;
  }

  const server = http.createServer(async (request, response) => {
    const gone = new Promise((done) => response.on('close', done));
    const body = await buffer(request);
    const isFile = !request.url.startsWith('/api/');
    if (!isFile) network.pendingRequests++;
    // When the test has ended, the shop is stopped and the request fails.
    const answer = await (isFile ? requestFromShop(request, body) : forwardOrLose(request, body)).catch(
      () => undefined,
    );
    if (answer) response.writeHead(answer.status, answer.headers).end(answer.body);
    // A lost request counts as pending until the app gives up and closes the connection.
    await gone;
    if (isFile) return;
    network.pendingRequests--;
    network.lastResponseAt = Date.now();
  });
  await new Promise((done) => server.listen(0, done));
  network.url = `http://localhost:${server.address().port}`;
  /** Waits until no request has been pending for 4 seconds. */
  network.waitUntilQuiet = async () => {
    // The app sends an amount a second after the last tap.
    await wait(1500);
    do await wait(200);
    while (network.pendingRequests || Date.now() - network.lastResponseAt < 4000);
  };
  network.stop = () => {
    server.closeAllConnections();
    server.close();
  };
  return network;
}
