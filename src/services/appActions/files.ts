import { parameter } from '../../engine/actions/parameters';
import { ButtonItem, emptyResult, failedResult } from '../../engine/actions/response';
import type { PictureWish } from '../../platform/phone/pickers';
import { required } from '../../records/kinds';
import { action, formAction, others } from '../actions/action';
import { sentParameters } from '../actions/loading';
import type { AppParts } from '../parts';

const source = {
  /** "camera", or any other word for what is on the phone. */
  source: required(parameter.text()),
};

const pictureFields = {
  ...source,
  /** In pixels. A larger picture is made smaller. */
  maxWidth: parameter.real(),
  maxHeight: parameter.real(),
  /** From 0 to 100. */
  qualityPercentual: parameter.integer(),
};

export const actions = {
  /** Lets the shopper take or choose a picture, of which nothing comes. Pages ask for it to try the camera. */
  'action:get_image': action(pictureFields, async (wish, app) => {
    await pick(wish, app);
  }),

  /** Lets the shopper take or choose a film, of which nothing comes. */
  'action:get_video': action(
    {
      ...source,
      /** In seconds. */
      maxDuration: parameter.integer(),
    },
    async ({ source, maxDuration }, { device }) => {
      const { pickFilm } = await device.phone();
      await pickFilm(source === 'camera', maxDuration);
    },
  ),

  /**
   * Lets the shopper take or choose a picture, and sends it to the backend, whose answer counts as for any request. It
   * fails when there is no picture.
   */
  'action:get_image_and_upload': formAction(
    {
      ...pictureFields,
      /** Where the backend takes the picture, as the "file" of a form. */
      uploadUrl: required(parameter.text()),
      /** Further fields of the form. */
      '*': others(),
    },
    async ({ uploadUrl: url, '*': fields, ...wish }, app, { page }) => {
      const file = await pick(wish, app);
      // Nothing was sent, so what follows a success must not.
      if (!file) return failedResult;
      const from = app.navigation.find(page)?.path;
      const picture = { url, from, method: 'post', parameters: sentParameters(fields), force: false, file };
      return (await app.device.phone()).showTransfer(() => app.network.request(picture));
    },
  ),

  /**
   * Keeps a file on the phone until the shopper signs out. What is there already is not fetched again. It fails when the
   * file can't be had, or opened, and when the answer is of another kind than its name says.
   */
  'action:download_file': action(
    {
      downloadUrl: required(parameter.text()),
      /** "invoice.pdf", which comes as "application/pdf", or as "application/octet-stream". */
      fileName: required(parameter.text()),
      /** Shows the file. */
      open: parameter.exactTruth(false),
      /** Is said when that fails. */
      errorMessage: required(parameter.text()),
      /** What a button beside it says that calls for help. */
      callActionLabel: parameter.text(),
      /** Whom it calls. */
      callActionPhone: parameter.text(),
    },
    async ({ downloadUrl, fileName, open, errorMessage, callActionLabel, callActionPhone }, app, { from }) => {
      try {
        const running = arriving.get(fileName) ?? fetchFile(fileName, downloadUrl, from, app);
        arriving.set(fileName, running);
        await running.finally(() => arriving.delete(fileName));
        if (open) await (await app.device.phone()).files.open(fileName);
        return emptyResult;
      } catch (error) {
        app.report(error);
        const call = { key: 'call.phone', label: callActionLabel, action: 'action:launch_url', type: 'get' };
        const canCall = callActionLabel !== undefined && callActionPhone !== undefined;
        const actions = canCall ? [ButtonItem.read({ ...call, parameters: { url: `tel:${callActionPhone}` } })] : [];
        app.messages.show({ type: 'banner', style: 'error', message: errorMessage, actions });
        return failedResult;
      }
    },
  ),
};

interface Wish extends Pick<PictureWish, 'maxWidth' | 'maxHeight'> {
  readonly source: string;
  readonly qualityPercentual: number | undefined;
}

/** A size of 0 is none. */
async function pick({ source, maxWidth, maxHeight, qualityPercentual: quality }: Wish, { device }: AppParts) {
  const size = { maxWidth: maxWidth || undefined, maxHeight: maxHeight || undefined };
  return (await device.phone()).pickPicture({ fromCamera: source === 'camera', ...size, quality });
}

/** Two who want the same file at once get the one that is on its way. */
const arriving = new Map<string, Promise<void>>();

/** A file whose name is there already is not fetched again. */
async function fetchFile(name: string, url: string, from: string | undefined, app: AppParts): Promise<void> {
  const { device, network } = app;
  const { files, showTransfer } = await device.phone();
  const owner = files.owner();
  if (await files.has(name)) return;
  await showTransfer(async (watch) => {
    const { body, headers } = await network.download({ url, from });
    const content = body && watch(body, Number(headers.get('content-length')) || undefined);
    if (content) await files.save(name, content, headers.get('content-type') ?? '', owner);
  });
}
