import { createPrivateKey, createPublicKey, randomBytes } from 'node:crypto';
import { kept, keptKey } from '../database';

/** What the authorization server signs tokens with. */
export const signingKey = createPrivateKey(keptKey('token key'));

/** What tells the backend that a token is genuine. */
export const publicKey = createPublicKey(signingKey);

export const cookieKey = kept('cookie key', () => randomBytes(32).toString('hex'));
