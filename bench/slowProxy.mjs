import { connect, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

/** The speed of a slow mobile connection, which all requests share: 1.6 Mbit/s, with a round trip of 150 ms. */
const bytesPerMillisecond = 200;
const oneWayMs = 75;
const packetBytes = 4000;

/**
 * Starts a proxy that slows down the connection to a local server. Unlike the browser's own throttling, the proxy also
 * slows the requests of service workers.
 */
export async function startProxyWithSpeedSwitch(serverPort) {
  const network = { isSlow: true };
  const waitForBandwidth = createBandwidthLimit(network);
  const proxy = createServer(async (browser) => {
    // A browser that drops the connection causes an error event. Without a listener, the event would end the benchmark.
    browser.on('error', () => {});
    // Opening a connection takes one round trip.
    if (network.isSlow) await wait(2 * oneWayMs);
    const server = connect(serverPort, 'localhost');
    browser.on('close', () => server.destroy());
    forwardRequests(browser, server, network);
    await forwardResponses(server, browser, network, waitForBandwidth);
  });
  await new Promise((resolve) => proxy.listen(0, resolve));
  return {
    address: `http://localhost:${proxy.address().port}`,
    slowDown() {
      network.isSlow = true;
    },
    speedUp() {
      network.isSlow = false;
    },
    close: () => proxy.close(),
  };
}

function forwardRequests(browser, server, network) {
  const runAfterDelay = createDelay(network);
  browser.on('data', (request) => runAfterDelay(() => server.write(request)));
}

/** Sends the server's responses to the browser at the speed of the network, and then closes the connection. */
async function forwardResponses(server, browser, network, waitForBandwidth) {
  const runAfterDelay = createDelay(network);
  try {
    for await (const response of server) {
      for (const packet of splitIntoPackets(response)) {
        await waitForBandwidth(packet.length);
        runAfterDelay(() => browser.write(packet));
      }
    }
  } catch {
    // When the browser closes its connection, the proxy also closes the connection to the server. The loop above then
    // can't read the rest of the response, which nobody needs any more.
  }
  runAfterDelay(() => browser.end());
}

/** Splits a response into small packets, so that parallel responses share the bandwidth. */
function splitIntoPackets(response) {
  const packetCount = Math.ceil(response.length / packetBytes);
  return Array.from({ length: packetCount }, (_, index) =>
    response.subarray(index * packetBytes, (index + 1) * packetBytes),
  );
}

/**
 * Returns a function that simulates the transfer of a number of bytes. The function first waits for all earlier
 * transfers, and then as long as the network needs for these bytes.
 */
function createBandwidthLimit(network) {
  let previousTransfers = Promise.resolve();
  return async (bytes) => {
    if (network.isSlow) previousTransfers = previousTransfers.then(() => wait(bytes / bytesPerMillisecond));
    await previousTransfers;
  };
}

/**
 * Returns a function that delays each callback by the one-way latency of the network. Callbacks keep their order, even
 * if the network becomes faster in the meantime.
 */
function createDelay(network) {
  let previousArrival;
  return (onArrival) => {
    const travelTime = network.isSlow ? wait(oneWayMs) : undefined;
    previousArrival = Promise.all([previousArrival, travelTime]).then(onArrival);
    return previousArrival;
  };
}
