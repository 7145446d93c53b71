import { saveToDownloads } from './saveToDownloads';

/**
 * Files that pages have downloaded, such as invoices. Other sites and apps can't read them. They are deleted when the
 * shopper signs out.
 */
export const localFiles = {
  async hasFile(name: string): Promise<boolean> {
    return (await findFile(name)) !== undefined;
  },

  /**
   * Returns a signal that is aborted when the shopper signs out. Downloads use the signal, so that no file of this
   * shopper is stored after the sign-out.
   */
  getSignOutSignal: (): AbortSignal => signOutController.signal,

  /**
   * Saves a download to a file, if the type of the download matches the file name. The content only appears in the file
   * once the download is complete.
   */
  async saveOrThrowIfInvalid(
    name: string,
    content: ReadableStream<Uint8Array>,
    contentType = '',
    signal = signOutController.signal,
  ): Promise<void> {
    const documents = await openFolder();
    const file = await documents.getFileHandle(validFileNameOrThrow(name), { create: true });
    try {
      if (!hasExpectedType(await file.getFile(), contentType)) {
        await content.cancel();
        throw new Error(`The file has the wrong content type: "${contentType}".`);
      }
      await content.pipeTo(await file.createWritable(), { signal });
      // The shopper may have signed out while the end of the file was being written.
      signal.throwIfAborted();
      if ((await file.getFile()).size === 0) throw new Error('The file is empty.');
    } catch (error) {
      await documents.removeEntry(name).catch(() => {});
      throw error;
    }
  },

  /** Opens a stored file in the browser if that is safe, or else saves it to the phone's downloads. */
  async openStoredFileOrSaveToDownloads(name: string): Promise<void> {
    const file = await findFile(name);
    if (!file) throw new Error('The file no longer exists.');
    // Without a PDF viewer the browser would open an empty window.
    const isShown = safeTypes.test(file.type) && (file.type !== 'application/pdf' || navigator.pdfViewerEnabled);
    const address = isShown ? URL.createObjectURL(file) : undefined;
    if (!address || !open(address, '_blank')) saveToDownloads(file, name);
  },

  /** Deletes all files, and aborts running downloads. */
  async abortDownloadsAndDeleteAll(): Promise<void> {
    signOutController.abort();
    signOutController = new AbortController();
    const documents = await openFolder();
    for await (const name of documents.keys()) {
      // A file can't be deleted while it is being downloaded. This error can be ignored: the download was aborted
      // above, and `saveOrThrowIfInvalid` deletes the empty file. Any other error is thrown, because the file still has
      // content.
      await documents.removeEntry(name).catch(async (error) => {
        if (await findFile(name)) throw error;
      });
    }
  },
};

let signOutController = new AbortController();

/** Types that can't contain scripts. A script would run with the rights of the app. */
const safeTypes = /^(application\/pdf|image\/(png|jpeg|gif|webp)|text\/plain)$/;

/** Types that say nothing about the content. */
const genericTypes = /^$|octet-stream|download/;

/**
 * Whether the content type of a response fits the file name. This detects an error message from the backend, or the
 * login page of a public network, that arrives instead of the requested file.
 */
function hasExpectedType({ name, type: expectedType }: File, contentType: string): boolean {
  const type = contentType.replace(/;.*/s, '').trim().toLowerCase();
  if (genericTypes.test(type)) return true;
  if (genericTypes.test(expectedType)) return !/html|json/.test(type);
  const [, extension = ''] = /\.(\w+)$/.exec(name.toLowerCase()) ?? [];
  // Also accepts variants such as "image/jpg" and "application/x-pdf".
  return type === expectedType || type.split(/\W/).slice(1).includes(extension);
}

async function openFolder(): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  // Deletes the folder of earlier versions, which stored files without checking their type.
  await root.removeEntry('documents', { recursive: true }).catch(() => {});
  return root.getDirectoryHandle('files', { create: true });
}

/** Returns undefined if there is no such file, or if it is still empty because its download isn't complete. */
async function findFile(name: string): Promise<File | undefined> {
  const documents = await openFolder();
  const handle = await documents.getFileHandle(validFileNameOrThrow(name)).catch(() => undefined);
  const file = await handle?.getFile();
  return file?.size ? file : undefined;
}

/** Returns the name, or throws if it could lead to another folder. */
function validFileNameOrThrow(name: string): string {
  if (name === '' || /[/\\\p{Cc}]|\.\./u.test(name))
    throw new Error('The file name is invalid. It must not contain "/", "\\\\" or "..".');
  return name;
}
