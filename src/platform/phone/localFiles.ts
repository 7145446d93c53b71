import { randomId } from '../randomId';
import { handOver } from './handOver';

/** Files that pages have downloaded, until the shopper signs out. They lie where no other site and no other app looks. */
export const localFiles = {
  async has(name: string): Promise<boolean> {
    return (await find(name)) !== undefined;
  },

  /** Keeps the content as it arrives. A file is there whole or not at all. */
  async save(name: string, content: ReadableStream<Uint8Array>): Promise<void> {
    const documents = await folder();
    const arriving = `${randomId()}.part`;
    const file = (await documents.getFileHandle(arriving, { create: true })) as MovableFile;
    try {
      await content.pipeTo(await file.createWritable());
      await file.move(checked(name));
    } catch (error) {
      await documents.removeEntry(arriving).catch(() => {});
      throw error;
    }
  },

  /** Shows what the browser can show safely. Everything else goes to the phone's downloads. */
  async open(name: string): Promise<void> {
    const file = await (await find(name))?.getFile();
    if (!file) throw new Error('The file is gone.');
    const address = harmless.test(file.type) ? URL.createObjectURL(file) : undefined;
    if (!address || !open(address, '_blank')) handOver(file, name);
  },

  async clear(): Promise<void> {
    const root = await navigator.storage.getDirectory();
    await root.removeEntry(folderName, { recursive: true }).catch((error) => {
      if (error.name !== 'NotFoundError') throw error;
    });
  },
};

/** Browsers can rename a file, which the types don't know yet. */
interface MovableFile extends FileSystemFileHandle {
  move(name: string): Promise<void>;
}

const folderName = 'documents';
/** Web pages and drawings with scripts would run as a part of the app. */
const harmless = /^(application\/pdf|image\/(png|jpeg|gif|webp)|text\/plain)$/;

async function folder(): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  return root.getDirectoryHandle(folderName, { create: true });
}

async function find(name: string): Promise<FileSystemFileHandle | undefined> {
  const documents = await folder();
  return documents.getFileHandle(checked(name)).catch(() => undefined);
}

/** A name leads to no other folder. */
function checked(name: string): string {
  if (name === '' || /[/\\\p{Cc}]|\.\./u.test(name)) throw new Error('A file can not have this name.');
  return name;
}
