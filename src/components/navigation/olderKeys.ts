import { convertOlder } from '../convertOlder';

/**
 * Keys that all top bars and their actions have in older documents. If a document has both an older and a current
 * colour, the older one is used.
 */
export const olderColor = { from: 'color', as: convertOlder.color, wins: true };
export const olderBackground = { from: 'backgroundColor', as: convertOlder.color, wins: true };
export const olderActions = { from: 'action', as: convertOlder.list };
