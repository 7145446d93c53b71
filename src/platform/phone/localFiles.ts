import { saveToDownloads } from './saveToDownloads';

/** Files that pages have downloaded, until the shopper signs out. They lie where no other site and no other app looks. */
export const localFiles = {
  async has(name: string): Promise<boolean> {
    return (await findFile(name)) !== undefined;
  },

  /** Ends when the shopper signs out. A file that they have asked for is nobody's then. */
  signOutSignal: (): AbortSignal => signOutController.signal,

  /**
   * Keeps the content as it arrives, if it comes as what its name says. The file stays empty until all of it is there.
   */
  async save(
    name: string,
    content: ReadableStream<Uint8Array>,
    type = '',
    signal = signOutController.signal,
  ): Promise<void> {
    const documents = await openFolder();
    const file = await documents.getFileHandle(checkFileName(name), { create: true });
    try {
      if (!hasExpectedType(await file.getFile(), type)) {
        await content.cancel();
        throw new Error(`The file has the wrong content type: "${type}".`);
      }
      await content.pipeTo(await file.createWritable(), { signal });
      signal.throwIfAborted();
      if ((await file.getFile()).size === 0) throw new Error('The file is empty.');
    } catch (error) {
      await documents.removeEntry(name).catch(() => {});
      throw error;
    }
  },

  /** Shows what the browser can show safely. Everything else goes to the phone's downloads. */
  async open(name: string): Promise<void> {
    const file = await findFile(name);
    if (!file) throw new Error('The file no longer exists.');
    // Without a viewer of its own a browser shows an empty window, and keeps the file under a name that says nothing.
    const isShown = safeTypes.test(file.type) && (file.type !== 'application/pdf' || navigator.pdfViewerEnabled);
    const address = isShown ? URL.createObjectURL(file) : undefined;
    if (!address || !open(address, '_blank')) saveToDownloads(file, name);
  },

  async clear(): Promise<void> {
    signOutController.abort();
    signOutController = new AbortController();
    const documents = await openFolder();
    for await (const name of documents.keys()) {
      // What was still arriving can't be removed yet, and goes by itself.
      await documents.removeEntry(name).catch(async (error) => {
        if (await findFile(name)) throw error;
      });
    }
  },
};

let signOutController = new AbortController();

/** Web pages and drawings with scripts would run as a part of the app. */
const safeTypes = /^(application\/pdf|image\/(png|jpeg|gif|webp)|text\/plain)$/;

/** Types under which anything may come. */
const genericTypes = /^$|octet-stream|download/;

/** The backend's refusal, or the page of a hotel's network, is no invoice. Browsers know the types of most endings. */
function hasExpectedType({ name, type: usual }: File, given: string): boolean {
  const type = given.replace(/;.*/s, '').trim().toLowerCase();
  if (genericTypes.test(type)) return true;
  if (genericTypes.test(usual)) return !/html|json/.test(type);
  const [, ending = ''] = /\.(\w+)$/.exec(name.toLowerCase()) ?? [];
  // "image/jpg", "application/x-pdf"
  return type === usual || type.split(/\W/).slice(1).includes(ending);
}

async function openFolder(): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  // Earlier versions of the app kept whatever had come, there.
  await root.removeEntry('documents', { recursive: true }).catch(() => {});
  return root.getDirectoryHandle('files', { create: true });
}

/** An empty file is none: its content has not come, and may never. */
async function findFile(name: string): Promise<File | undefined> {
  const documents = await openFolder();
  const handle = await documents.getFileHandle(checkFileName(name)).catch(() => undefined);
  const file = await handle?.getFile();
  return file?.size ? file : undefined;
}

/** A name leads to no other folder. */
function checkFileName(name: string): string {
  if (name === '' || /[/\\\p{Cc}]|\.\./u.test(name))
    throw new Error('The file name is invalid. It must not contain "/", "\\\\" or "..".');
  return name;
}
