import { createPrivateKey, createPublicKey, generateKeyPairSync, randomBytes } from 'node:crypto';
import { kept } from '../database';

/** What the authorization server signs tokens with. */
export const signingKey = createPrivateKey(
  kept('token key', () =>
    generateKeyPairSync('rsa', { modulusLength: 2048 }).privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
  ),
);

/** What tells the backend that a token is genuine. */
export const publicKey = createPublicKey(signingKey);

export const cookieKey = kept('cookie key', () => randomBytes(32).toString('hex'));
