import { FileSystemDirectory, type FileSystemPlugin } from './file-system.plugin';

/** A document as the back-end answers it. */
export interface DocumentAnswer {
  fileName: string;
  fileType: string;
  base64: string;
}

interface Place {
  directory?: FileSystemDirectory;
  /** Sub-folder inside the directory. */
  path?: string;
  /** Shown once it is there, where the device can do that. */
  opens?: boolean;
}

/** Puts a document of the back-end on this device. What fails is the caller's to tell. */
export async function receiveFile(
  files: FileSystemPlugin,
  { fileName, fileType, base64: data }: DocumentAnswer,
  { directory = FileSystemDirectory.Data, path = '', opens = true }: Place = {},
): Promise<void> {
  const file = { fileName, fileType, path, directory };
  const { value: fullPath } = await files.writeFile({ ...file, data, recursive: true });
  if (opens) await files.openfile({ ...file, fullPath });
}
