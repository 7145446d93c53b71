import { connect, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

/** A phone's poor connection, which all requests share: 1.6 Mbit/s, and 150 ms there and back. */
const bytesPerMillisecond = 200;
const oneWayMs = 75;
/** What one turn sends of an answer, so that several answers get ahead together. */
const packetBytes = 4000;

/** Stands between a browser and the server at this port. Service workers meet it, too, which the browser's own throttle spares. */
export async function startSlowProxy(port) {
  const network = { isSlow: true };
  let isFree = Promise.resolve();
  const takeTurn = async (size) => {
    if (network.isSlow) isFree = isFree.then(() => wait(size / bytesPerMillisecond));
    await isFree;
  };
  /** What was sent first also arrives first when the network has become faster meanwhile. */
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
    // Nothing goes out before the other side has taken the call.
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
      // The browser has left.
    }
    back(() => phone.end());
  });
  await new Promise((resolve) => server.listen(0, resolve));
  return Object.assign(network, {
    address: `http://localhost:${server.address().port}`,
    close: () => server.close(),
  });
}
