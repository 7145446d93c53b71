import { connect, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

/** The speed of a slow mobile connection, which all requests share: 1.6 Mbit/s, with a round trip of 150 ms. */
const bytesPerMillisecond = 200;
const oneWayMs = 75;
/** Responses are sent in packets of this size, so that several responses make progress at the same time. */
const packetBytes = 4000;

/**
 * Starts a proxy that slows down the connection to the server on this port. Unlike the browser's own throttling, it
 * also slows the requests of service workers.
 */
export async function startSlowProxy(port) {
  const network = { isSlow: true };
  let isFree = Promise.resolve();
  const takeTurn = async (size) => {
    if (network.isSlow) isFree = isFree.then(() => wait(size / bytesPerMillisecond));
    await isFree;
  };
  /** Packets arrive in the order in which they were sent, even if the connection gets faster in between. */
  const line = () => {
    let last;
    return (arrive) => {
      const way = network.isSlow ? wait(oneWayMs) : undefined;
      last = Promise.all([last, way]).then(arrive);
      return last;
    };
  };
  const server = createServer(async (phone) => {
    phone.on('error', () => {});
    const [there, back] = [line(), line()];
    // Opening a connection takes one round trip.
    await there(() => back(() => {}));
    const shop = connect(port, 'localhost');
    phone.on('data', (asked) => there(() => shop.write(asked))).on('close', () => shop.destroy());
    try {
      for await (const answer of shop) {
        for (let start = 0; start < answer.length; start += packetBytes) {
          const part = answer.subarray(start, start + packetBytes);
          await takeTurn(part.length);
          back(() => phone.write(part));
        }
      }
    } catch {
      // The browser has closed the connection.
    }
    back(() => phone.end());
  });
  await new Promise((resolve) => server.listen(0, resolve));
  return Object.assign(network, {
    address: `http://localhost:${server.address().port}`,
    close: () => server.close(),
  });
}
