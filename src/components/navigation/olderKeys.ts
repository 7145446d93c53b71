import { convertOlder } from '../convertOlder';

/** The older keys that all top bars and their actions share. The older colours win. */
export const olderColor = { from: 'color', as: convertOlder.color, wins: true };
export const olderBackground = { from: 'backgroundColor', as: convertOlder.color, wins: true };
export const olderActions = { from: 'action', as: convertOlder.list };
