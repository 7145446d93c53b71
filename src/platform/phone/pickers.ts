export interface PictureOptions {
  readonly fromCamera: boolean;
  /** In pixels. Larger pictures are scaled down. */
  readonly maxWidth?: number | undefined;
  readonly maxHeight?: number | undefined;
  /** The JPEG quality in per cent. */
  readonly quality?: number | undefined;
}

/**
 * Lets the shopper take or choose a picture. Returns undefined if the shopper cancels. The browser itself asks for the
 * permission to use the camera.
 */
export async function pickPictureAndShrinkIfRequested(options: PictureOptions): Promise<File | undefined> {
  const { fromCamera, maxWidth = Infinity, maxHeight = Infinity, quality } = options;
  const isSizeInvalid = maxWidth < 0 || maxHeight < 0;
  const isQualityInvalid = quality !== undefined && (quality < 0 || quality > 100);
  if (isSizeInvalid || isQualityInvalid) throw new Error('The size or quality of the picture is invalid.');
  const file = await pickFile('image/*', fromCamera);
  const mustChange = quality !== undefined || maxWidth !== Infinity || maxHeight !== Infinity;
  return file && mustChange ? compressPicture(file, maxWidth, maxHeight, quality) : file;
}

/**
 * Scales a picture down to the maximum size, and compresses it. A PNG stays a PNG, because a JPEG would show its
 * transparent parts in black. But if `quality` is given, even a PNG becomes a JPEG, because PNGs can't be compressed to
 * a given quality.
 */
async function compressPicture(file: File, maxWidth: number, maxHeight: number, quality?: number): Promise<File> {
  const picture = await createImageBitmap(file).catch(() => undefined);
  // Some phones take pictures in a format that their browser can't decode. Then the original file is uploaded.
  if (!picture) return file;
  const scale = Math.min(1, maxWidth / picture.width, maxHeight / picture.height);
  const canvas = new OffscreenCanvas(...scaledSize(picture, scale));
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  const type = file.type === 'image/png' && quality === undefined ? file.type : 'image/jpeg';
  // 92 per cent is also the default of browsers.
  const content = await canvas.convertToBlob({ type, quality: (quality ?? 92) / 100 });
  const name = type === file.type ? file.name : `${file.name.replace(/\.\w+$/, '')}.jpg`;
  return new File([content], name, { type });
}

/**
 * Lets the shopper record or choose a video. Returns undefined if the shopper cancels, or if a chosen video is longer
 * than `maxPickedSeconds`. A recording can have any length.
 */
export async function pickVideo(fromCamera: boolean, maxPickedSeconds = Infinity): Promise<File | undefined> {
  const file = await pickFile('video/*', fromCamera);
  if (!file || fromCamera || maxPickedSeconds === Infinity) return file;
  return (await videoDuration(file)) <= maxPickedSeconds ? file : undefined;
}

/** Opens the browser's file picker or the camera. Returns undefined if the shopper cancels. */
async function pickFile(accept: string, fromCamera: boolean): Promise<File | undefined> {
  // Without a recent tap, the browser doesn't open the file picker, and the promise would never settle.
  if (navigator.userActivation?.isActive === false)
    throw new Error('The browser opens a file picker only right after a tap.');
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  if (fromCamera) input.capture = 'environment';
  // The input must be part of the page. Otherwise the browser may delete it while the camera is open.
  input.hidden = true;
  document.body.append(input);
  return new Promise<File | undefined>((resolve) => {
    input.onchange = () => resolve(input.files?.[0]);
    input.oncancel = () => resolve(undefined);
    input.click();
  }).finally(() => input.remove());
}

function scaledSize({ width, height }: ImageBitmap, scale: number): [number, number] {
  return [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))];
}

function videoDuration(file: File): Promise<number> {
  const video = document.createElement('video');
  video.preload = 'metadata';
  video.src = URL.createObjectURL(file);
  return new Promise<number>((resolve) => {
    video.onloadedmetadata = () => resolve(video.duration);
    // If the browser can't read the duration, the video is accepted.
    video.onerror = () => resolve(0);
  }).finally(() => URL.revokeObjectURL(video.src));
}
