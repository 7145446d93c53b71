import { type ActionResult, ButtonItem, emptyResult, failedResult } from '../../engine/actions/response';
import type { Texts } from '../../network/parts';
import type { PictureWish } from '../../platform/phone/pickers';
import type { ActionRequest, AppParts } from './handler';
import { sentParameters } from './loading';

/** Lets the shopper take or choose a picture, which goes to "uploadUrl" with the other parameters. */
export async function pickAndUpload(request: ActionRequest, app: AppParts): Promise<ActionResult | undefined> {
  const { parameters = {} } = request;
  const { source, uploadUrl, maxWidth, maxHeight, qualityPercentual, ...fields } = parameters;
  if (source === undefined || uploadUrl === undefined) return undefined;
  const file = await pick(parameters, app);
  // Nothing was sent, so what follows a success must not.
  if (!file) return failedResult;
  const picture = { url: uploadUrl, method: 'post', parameters: sentParameters(fields), force: false, file };
  return (await app.device.phone()).showSending(app.network.request(picture));
}

/** Nothing comes of the picture. Pages ask for it to try the camera. */
export async function pickPicture({ parameters = {} }: ActionRequest, app: AppParts): Promise<undefined> {
  if (parameters.source !== undefined) await pick(parameters, app);
}

export async function pickFilm({ parameters = {} }: ActionRequest, app: AppParts): Promise<undefined> {
  const { source, maxDuration } = parameters;
  if (source === undefined) return;
  const { pickFilm: choose } = await app.device.phone();
  await choose(source === 'camera', wholeNumber(maxDuration));
}

async function pick(parameters: Texts, { device }: AppParts): Promise<File | undefined> {
  const { source, maxWidth, maxHeight, qualityPercentual } = parameters;
  const wish: PictureWish = {
    fromCamera: source === 'camera',
    maxWidth: decimal(maxWidth),
    maxHeight: decimal(maxHeight),
    quality: wholeNumber(qualityPercentual),
  };
  return (await device.phone()).pickPicture(wish);
}

/** A size of 0 is none. */
function decimal(text = ''): number | undefined {
  return Number(text) || undefined;
}

function wholeNumber(text = ''): number | undefined {
  return /^\s*[+-]?\d+\s*$/.test(text) ? Number(text) : undefined;
}

/** Two who want the same file at once get the one that is on its way. */
const arriving = new Map<string, Promise<void>>();

/** Keeps a file under a name of its own, and shows it with "open". A failure is told in the page's words. */
export async function downloadFile({ parameters = {} }: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { downloadUrl, fileName, errorMessage, open, callActionLabel, callActionPhone } = parameters;
  if (downloadUrl === undefined || fileName === undefined || errorMessage === undefined) return emptyResult;
  try {
    const running = arriving.get(fileName) ?? fetchFile(fileName, downloadUrl, app);
    arriving.set(fileName, running);
    await running.finally(() => arriving.delete(fileName));
    if (open === 'true') await (await app.device.phone()).files.open(fileName);
    return emptyResult;
  } catch (error) {
    app.report(error);
    const call = { key: 'call.phone', label: callActionLabel, action: 'action:launch_url', type: 'get' };
    const canCall = callActionLabel !== undefined && callActionPhone !== undefined;
    const actions = canCall ? [ButtonItem.read({ ...call, parameters: { url: `tel:${callActionPhone}` } })] : [];
    app.messages.show({ type: 'banner', style: 'error', message: errorMessage, actions });
    return failedResult;
  }
}

/** A file whose name is there already is not fetched again. */
async function fetchFile(name: string, address: string, { device, network }: AppParts): Promise<void> {
  const { files, showTransfer } = await device.phone();
  const owner = files.owner();
  if (await files.has(name)) return;
  const { body, headers } = await network.download(address);
  if (body) await files.save(name, showTransfer(body, Number(headers.get('content-length')) || undefined), owner);
}
