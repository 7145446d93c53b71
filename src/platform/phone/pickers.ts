export interface PictureOptions {
  readonly fromCamera: boolean;
  /** In pixels. A larger picture is made smaller. */
  readonly maxWidth?: number | undefined;
  readonly maxHeight?: number | undefined;
  /** In per cent. */
  readonly quality?: number | undefined;
}

/** Lets the shopper take or choose a picture; undefined when there is none. The phone asks for what it needs itself. */
export async function pickPicture(options: PictureOptions): Promise<File | undefined> {
  const { fromCamera, maxWidth = Infinity, maxHeight = Infinity, quality } = options;
  if (maxWidth < 0 || maxHeight < 0 || (quality !== undefined && (quality < 0 || quality > 100))) {
    throw new Error('The size or quality of the picture is invalid.');
  }
  const file = await pickFile('image/*', fromCamera);
  if (!file || (quality === undefined && maxWidth === Infinity && maxHeight === Infinity)) return file;

  const picture = await createImageBitmap(file).catch(() => undefined);
  // Phones take pictures that their browser can't draw. The shop may know them.
  if (!picture) return file;
  const scale = Math.min(1, maxWidth / picture.width, maxHeight / picture.height);
  const canvas = new OffscreenCanvas(...scaledSize(picture, scale));
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  // A drawing with clear parts would get black ones.
  const type = file.type === 'image/png' && quality === undefined ? file.type : 'image/jpeg';
  const smaller = await canvas.convertToBlob({ type, quality: (quality ?? 92) / 100 });
  const name = type === file.type ? file.name : `${file.name.replace(/\.\w+$/, '')}.jpg`;
  return new File([smaller], name, { type });
}

/** Lets the shopper take or choose a film. One from the gallery that is longer than this counts as none. */
export async function pickVideo(fromCamera: boolean, maxSeconds = Infinity): Promise<File | undefined> {
  const file = await pickFile('video/*', fromCamera);
  if (!file || fromCamera || maxSeconds === Infinity) return file;
  return (await videoDuration(file)) <= maxSeconds ? file : undefined;
}

function pickFile(accept: string, fromCamera: boolean): Promise<File | undefined> {
  // Without a tap just before, the browser opens nothing and never answers.
  if (navigator.userActivation?.isActive === false)
    throw new Error('The browser opens a file picker only right after a tap.');
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  if (fromCamera) input.capture = 'environment';
  // While the camera is open, the browser may forget a field that stands nowhere.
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
  const film = document.createElement('video');
  film.preload = 'metadata';
  film.src = URL.createObjectURL(file);
  return new Promise<number>((resolve) => {
    film.onloadedmetadata = () => resolve(film.duration);
    // Whoever can't say how long it is has no reason to refuse it.
    film.onerror = () => resolve(0);
  }).finally(() => URL.revokeObjectURL(film.src));
}
