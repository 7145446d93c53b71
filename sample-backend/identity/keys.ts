import { createPrivateKey, createPublicKey, randomBytes } from 'node:crypto';
import { loadOrCreatePrivateKey, loadOrCreateText } from '../database';

/** What the authorization server signs tokens with. */
export const signingKey = createPrivateKey(loadOrCreatePrivateKey('token key'));

/** What tells the backend that a token is genuine. */
export const publicKey = createPublicKey(signingKey);

export const cookieKey = loadOrCreateText('cookie key', () => randomBytes(32).toString('hex'));
