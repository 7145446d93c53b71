/*
 * Collects the QR code and barcode components under their node types.
 */
import { barcode } from './barcode';
import { qrCode } from './qrCode';

export const components = { qrCode, barcode };
