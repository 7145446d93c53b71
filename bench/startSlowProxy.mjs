import { connect, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

/** The speed of a slow mobile connection, which all requests share: 1.6 Mbit/s, with a round trip of 150 ms. */
const bytesPerMillisecond = 200;
const oneWayMs = 75;
const packetBytes = 4000;

/**
 * Starts a proxy that slows down the connection to the local server on `port`. Unlike the browser's own throttling, the
 * proxy also slows the requests of service workers.
 */
export async function startSlowProxy(port) {
  const network = { isSlow: true };
  const waitForBandwidth = createBandwidthLimit(network);
  const server = createServer(async (browser) => {
    browser.on('error', () => {});
    const [sendToServer, sendToBrowser] = [createDelay(network), createDelay(network)];
    const waitOneRoundTrip = () => sendToServer(() => sendToBrowser(() => {}));
    // Opening a connection takes one round trip.
    await waitOneRoundTrip();
    const connection = connect(port, 'localhost');
    browser.on('data', (request) => sendToServer(() => connection.write(request)));
    browser.on('close', () => connection.destroy());
    try {
      for await (const response of connection) {
        for (const packet of splitIntoPackets(response)) {
          await waitForBandwidth(packet.length);
          sendToBrowser(() => browser.write(packet));
        }
      }
    } catch {
      // The browser has closed the connection.
    }
    sendToBrowser(() => browser.end());
  });
  await new Promise((resolve) => server.listen(0, resolve));
  return Object.assign(network, {
    address: `http://localhost:${server.address().port}`,
    close: () => server.close(),
  });
}

/** Splits a response into small packets, so that parallel responses share the bandwidth. */
function splitIntoPackets(response) {
  const packetCount = Math.ceil(response.length / packetBytes);
  return Array.from({ length: packetCount }, (_, index) =>
    response.subarray(index * packetBytes, (index + 1) * packetBytes),
  );
}

/**
 * Returns a function that waits as long as the network needs to transfer the given number of bytes, after the transfers
 * of all earlier calls.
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
