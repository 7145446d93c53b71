import { parameter } from '../../engine/actions/parameters';
import { ButtonItem, emptyResult, failedResult } from '../../engine/actions/response';
import type { PictureOptions } from '../../platform/phone/pickers';
import { required } from '../../records/codecs';
import { appAction, otherParameters } from '../actions/appAction';
import { omitAppParameters } from '../actions/loadPage';
import type { AppServices } from '../appServices';

const source = {
  /**
   * "camera" lets the shopper take a new photo or video. With any other text, they choose one that is stored on the
   * phone.
   */
  source: required(parameter.text()),
};

const pictureFields = {
  ...source,
  /** The maximum width in pixels. Larger images are scaled down. */
  maxWidth: parameter.real(),
  /** The maximum height in pixels. Larger images are scaled down. */
  maxHeight: parameter.real(),
  /** The JPEG quality, from 0 to 100. */
  qualityPercentual: parameter.integer(),
};

export const actions = {
  /** Lets the shopper take or choose a photo, and then discards it. Pages call this action to test the camera. */
  'action:get_image': appAction(pictureFields, async (options, app) => {
    await takeOrChoosePicture(options, app);
  }),

  /** Lets the shopper record or choose a video, and then discards it. Pages call this action to test the camera. */
  'action:get_video': appAction(
    {
      ...source,
      /** The maximum duration of a chosen video, in seconds. A longer one is ignored. Recordings have no limit. */
      maxDuration: parameter.integer(),
    },
    async ({ source, maxDuration }, { device }) => {
      const { pickVideo } = await device.loadPhone();
      await pickVideo(source === 'camera', maxDuration);
    },
  ),

  /**
   * Lets the shopper take or choose a photo, and uploads it to the backend. The response is handled like that of any
   * request. The action fails if the shopper chooses no photo.
   */
  'action:get_image_and_upload': appAction(
    {
      ...pictureFields,
      /** The URL that receives the photo, as the field `file` of a form. */
      uploadUrl: required(parameter.text()),
      /** All other parameters are sent as further fields of the form. */
      '*': otherParameters(),
    },
    async ({ uploadUrl: url, '*': fields, ...options }, app, { page }) => {
      const file = await takeOrChoosePicture(options, app);
      // Nothing was uploaded, so the action must not count as a success.
      if (!file) return failedResult;
      const fromPath = app.navigation.findPage(page)?.path;
      const upload = { url, fromPath, method: 'post', parameters: omitAppParameters(fields), skipCache: false, file };
      return (await app.device.loadPhone()).withProgressBar(() => app.network.request(upload));
    },
    { receivesForm: true },
  ),

  /**
   * Downloads a file and keeps it on the phone until the shopper signs out. A file with the same name is not downloaded
   * again. The action fails if the file can't be downloaded or opened, or if its content type doesn't match its file
   * extension.
   */
  'action:download_file': appAction(
    {
      /** The URL of the file. */
      downloadUrl: required(parameter.text()),
      /**
       * The name under which the file is stored, such as "invoice.pdf". The server must send this file as
       * "application/pdf" or "application/octet-stream".
       */
      fileName: required(parameter.text()),
      /** Opens the file after the download. */
      open: parameter.exactBoolean(false),
      /** The message to show if the action fails. */
      errorMessage: required(parameter.text()),
      /** The label of the button next to the error message. The button calls the number in `callActionPhone`. */
      callActionLabel: parameter.text(),
      /** The phone number that the button in the error message calls. Without a number, the message has no button. */
      callActionPhone: parameter.text(),
    },
    async ({ downloadUrl, fileName, open, errorMessage, callActionLabel, callActionPhone }, app, { from }) => {
      try {
        await startOrJoinDownload(fileName, () => downloadFile(fileName, downloadUrl, from, app));
        if (open) await (await app.device.loadPhone()).files.openStoredFileOrSaveToDownloads(fileName);
        return emptyResult;
      } catch (error) {
        app.report(error);
        const actions = createCallButtons(callActionLabel, callActionPhone);
        app.messages.showOrPostpone({ type: 'banner', style: 'error', message: errorMessage, actions });
        return failedResult;
      }
    },
  ),
};

function createCallButtons(label: string | undefined, phoneNumber: string | undefined): readonly ButtonItem[] {
  if (label === undefined || phoneNumber === undefined) return [];
  const parameters = { url: `tel:${phoneNumber}` };
  return [ButtonItem.read({ key: 'call.phone', label, action: 'action:launch_url', type: 'get', parameters })];
}

interface PictureParameters extends Pick<PictureOptions, 'maxWidth' | 'maxHeight'> {
  readonly source: string;
  readonly qualityPercentual: number | undefined;
}

/** Lets the shopper take or choose a picture. A maximum width or height of 0 means no limit. */
async function takeOrChoosePicture(
  { source, maxWidth, maxHeight, qualityPercentual: quality }: PictureParameters,
  { device }: AppServices,
) {
  const { pickPicture } = await device.loadPhone();
  return pickPicture({
    fromCamera: source === 'camera',
    maxWidth: maxWidth || undefined,
    maxHeight: maxHeight || undefined,
    quality,
  });
}

/** The downloads in progress, by file name. */
const runningDownloads = new Map<string, Promise<void>>();

/** Downloads a file. If it is already being downloaded, as after a double tap, waits for that download. */
function startOrJoinDownload(fileName: string, download: () => Promise<void>): Promise<void> {
  const running = runningDownloads.get(fileName) ?? download().finally(() => runningDownloads.delete(fileName));
  runningDownloads.set(fileName, running);
  return running;
}

/** Downloads a file, unless a file with this name is already stored. */
async function downloadFile(name: string, url: string, fromPath: string | undefined, app: AppServices): Promise<void> {
  const { device, network } = app;
  const { files, withProgressBar } = await device.loadPhone();
  // If the shopper signs out during the download, the file is not stored.
  const signOutSignal = files.getSignOutSignal();
  if (await files.hasFile(name)) return;
  await withProgressBar(async (watchProgress) => {
    const { body, headers } = await network.download({ url, fromPath });
    const size = Number(headers.get('content-length')) || undefined;
    const content = body && watchProgress(body, size);
    if (content) await files.saveOrThrowIfInvalid(name, content, headers.get('content-type') ?? '', signOutSignal);
  });
}
