import { connect, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

/** A phone's poor connection, which all requests share: 1.6 Mbit/s, and 150 ms there and back. */
const bytesPerMillisecond = 200;
const oneWay = 75;
/** What one turn sends of an answer, so that several answers get ahead together. */
const packet = 4000;

/** Stands between a browser and the server at this port. Service workers meet it, too, which the browser's own throttle spares. */
export async function slowNetwork(port) {
  const network = { isSlow: true };
  let isFree = Promise.resolve();
  const takeTurn = async (size) => {
    if (network.isSlow) isFree = isFree.then(() => wait(size / bytesPerMillisecond));
    await isFree;
  };
  const server = createServer(async (phone) => {
    phone.on('error', () => {});
    // Nothing goes out before the other side has taken the call.
    await wait(2 * oneWay);
    const shop = connect(port, 'localhost');
    phone.on('data', (asked) => setTimeout(() => shop.write(asked), oneWay)).on('close', () => shop.destroy());
    try {
      for await (const answer of shop) {
        for (let start = 0; start < answer.length; start += packet) {
          const part = answer.subarray(start, start + packet);
          await takeTurn(part.length);
          setTimeout(() => phone.write(part), oneWay);
        }
      }
    } catch {
      // The browser has left.
    }
    setTimeout(() => phone.end(), oneWay);
  });
  await new Promise((resolve) => server.listen(0, resolve));
  return Object.assign(network, {
    address: `http://localhost:${server.address().port}`,
    close: () => server.close(),
  });
}
