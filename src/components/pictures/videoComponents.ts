/*
 * Exports the video player in an object, under its component name.
 */
import { videoPlayer } from './videoPlayer';

export const components = { videoPlayer };
