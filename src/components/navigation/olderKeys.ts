import { older } from '../older';

/** The older keys that all top bars and their actions share. The older colours win. */
export const olderColor = { from: 'color', as: older.color, wins: true };
export const olderBackground = { from: 'backgroundColor', as: older.color, wins: true };
export const olderActions = { from: 'action', as: older.list };
