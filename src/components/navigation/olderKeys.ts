import { convertOlder } from '../convertOlder';

/** Keys that all top bars and their actions have in older documents. The older colours replace the current ones. */
export const olderColor = { from: 'color', as: convertOlder.color, wins: true };
export const olderBackground = { from: 'backgroundColor', as: convertOlder.color, wins: true };
export const olderActions = { from: 'action', as: convertOlder.list };
