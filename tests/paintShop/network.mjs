// A bad network in front of a shop: it delays and mixes up what the app asks for, and loses some of it.
import http from 'node:http';
import { buffer } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

const shorten = (words) => (words.length > 300 ? `${words.slice(0, 300)} ...` : words);

/** It is a good one until it gets another `chooseFate`. */
export async function startBadNetwork(shopUrl, log) {
  const network = {
    /** Gives the ms `before` the shop hears a request and `after` that, what is `lost` ("question" or "answer"), or a `status`. */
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

  /** Gives what the app gets, or nothing. */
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
    // When the visit is over, nobody is there any more.
    const answer = await (isFile ? requestFromShop(request, body) : forwardOrLose(request, body)).catch(
      () => undefined,
    );
    if (answer) response.writeHead(answer.status, answer.headers).end(answer.body);
    // What got lost is over when the app waits no longer.
    await gone;
    if (isFile) return;
    network.pendingRequests--;
    network.lastResponseAt = Date.now();
  });
  await new Promise((done) => server.listen(0, done));
  network.url = `http://localhost:${server.address().port}`;
  /** Waits until nothing is on its way, and nothing has been for a while. */
  network.waitUntilQuiet = async () => {
    // An amount goes out a second after the last tap.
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
