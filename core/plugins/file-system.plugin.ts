import { Injectable } from '@angular/core';
import { nativePlugin } from './native-host';
import { PlatformWrapper } from './platform-wrapper';
import { base64toBlob } from './web/base64';
import { downloadBlob } from './web/download';

export enum FileSystemDirectory {
  Download = 'DOWNLOAD',
  Documents = 'DOCUMENTS',
  Cache = 'CACHE',
  Data = 'DATA',
  External = 'EXTERNAL',
  ExternalStorage = 'EXTERNAL_STORAGE',
}

interface FileOptions {
  /** The document's name, with its extension. */
  fileName?: string;
  /** Sub-folder inside the directory; empty for none. */
  path?: string;
  directory?: FileSystemDirectory;
  /** Create missing parent folders. */
  recursive?: boolean;
  /** "pdf", "xls", "xlsx", "excel", or a MIME type. */
  fileType?: string;
  /** Accepted and not read: a file is found by name, path and directory. */
  fullPath?: string;
}

export interface WriteFileOptions extends FileOptions {
  /** The file's bytes in base64. */
  data?: string;
  encoding?: string;
}

export interface FileSystemResult {
  status: boolean;
  value?: string;
  /** A result code beginning "FileSystemPlugin.". */
  message?: string;
  error?: unknown;
  fileNameFullPath?: string;
  systemPath?: string;
  fullFileSystemPath?: string;
}

interface Place {
  path: string;
  directory: string;
}

/** The phone's file system; the operations after the blank line are handed on as they are. */
interface FileSystemSide {
  writeFile(
    options: Place & Pick<WriteFileOptions, 'encoding' | 'recursive'> & { data: string },
  ): Promise<{ uri: string }>;
  deleteFile(options: Place): Promise<void>;
  mkdir(options: Place & { recursive?: boolean }): Promise<void>;

  readFile(options: Place & { encoding?: string }): Promise<{ data: string }>;
  appendFile(options: Place & { data: string; encoding?: string }): Promise<void>;
  rmdir(options: Place & { recursive?: boolean }): Promise<void>;
  readdir(options: Place): Promise<{ files: { name: string }[] }>;
  getUri(options: Place): Promise<{ uri: string }>;
  stat(options: Place): Promise<{ type: string; size: number; uri: string }>;
  rename(options: { from: string; to: string; directory?: string; toDirectory?: string }): Promise<void>;
  copy(options: {
    from: string;
    to: string;
    directory?: string;
    toDirectory?: string;
  }): Promise<{ uri: string }>;
}

const DESKTOP_FOLDERS: Record<string, string> = {
  [FileSystemDirectory.Download]: 'downloads',
  [FileSystemDirectory.Cache]: 'cache',
  [FileSystemDirectory.Data]: 'userData',
};

const SPREADSHEET = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
const MIME_TYPES: Record<string, string> = {
  pdf: 'application/pdf',
  xls: SPREADSHEET,
  xlsx: SPREADSHEET,
  excel: SPREADSHEET,
};

const failure = (code: string, more: Partial<FileSystemResult> = {}): FileSystemResult => ({
  status: false,
  message: `FileSystemPlugin.${code}`,
  ...more,
});

/**
 * Saves the documents that the back-end makes: into a folder on a phone, as a download elsewhere. A failed
 * operation rejects with a `FileSystemResult`.
 */
@Injectable({ providedIn: 'root' })
export class FileSystemPlugin extends PlatformWrapper {
  protected override readonly className = 'FileSystemPlugin';

  writeFile(options: WriteFileOptions): Promise<FileSystemResult> {
    this.debug('writeFile', options.fileName, options.path, options.directory);
    return orFailure('writeFileError', async () =>
      (await this.device.isRealPhone) ? this.writeOnPhone(options) : this.download(options),
    );
  }

  deleteFile(options: FileOptions): Promise<FileSystemResult> {
    return orFailure('writeFileError', () => this.deleteOnPhone(options));
  }

  /** Opens a written file with the phone's viewer; elsewhere the browser's own download list does that. */
  openfile(options: FileOptions): Promise<FileSystemResult> {
    return orFailure('openfileFileError', () => this.openOnPhone(options));
  }

  /** Never rejects: what went wrong stands in the answer. */
  async fileExists({ fileName, path = '', directory }: FileOptions): Promise<FileSystemResult> {
    try {
      if (!(await this.device.isRealPhone)) return failure('isfileExistNotFound');
      const folder = { path, directory: await this.getFileSystemDirectoryDevices(directory) };
      const name = nameInside(fileName);
      let files: { name: string }[];
      try {
        ({ files } = await this.native.readdir(folder));
      } catch (error) {
        return failure('isfileExistError => readdir =>', { error });
      }
      if (name && !files.some((file) => file.name === name)) {
        return failure('isfileExistNotFound', { fileNameFullPath: name, systemPath: folder.directory });
      }
      try {
        const { uri } = await this.native.getUri(folder);
        return { status: true, systemPath: uri, ...(name && { fileNameFullPath: `${uri}/${name}` }) };
      } catch (error) {
        return failure('isfileExistError => getUri', { error });
      }
    } catch (error) {
      return failure('isfileExistError', { error });
    }
  }

  /** The phone's folder for a directory; downloads go where each system lets the user find them. */
  async getFileSystemDirectoryDevices(directory?: FileSystemDirectory): Promise<FileSystemDirectory> {
    if (directory === FileSystemDirectory.Download) {
      return (await this.device.isReal('android'))
        ? FileSystemDirectory.External
        : FileSystemDirectory.Documents;
    }
    const known = Object.values(FileSystemDirectory).includes(directory as FileSystemDirectory);
    return known ? (directory as FileSystemDirectory) : FileSystemDirectory.Documents;
  }

  getMimeType(fileType: string): string {
    return MIME_TYPES[fileType] ?? fileType;
  }

  private get native(): FileSystemSide {
    const side = nativePlugin<FileSystemSide>('Filesystem');
    if (!side) throw new Error('This device offers no file system.');
    return side as FileSystemSide;
  }

  private async writeOnPhone(options: WriteFileOptions): Promise<FileSystemResult> {
    if ((await this.fileExists(options)).status) await this.deleteFile(options);
    const { data = '', encoding, recursive } = options;
    const { uri } = await this.native.writeFile({
      ...(await this.place(options)),
      data,
      encoding,
      recursive,
    });
    return { status: true, value: uri };
  }

  private async deleteOnPhone(options: FileOptions): Promise<FileSystemResult> {
    if (!(await this.device.isRealPhone)) return failure('isfileExistNotFound');
    const found = await this.fileExists(options);
    if (!found.status) return found;
    const place = await this.place(options);
    try {
      await this.native.deleteFile(place);
      return { status: true };
    } catch {
      return failure('isfileExitstNotFound', { fullFileSystemPath: place.path, systemPath: place.directory });
    }
  }

  private async openOnPhone(options: FileOptions): Promise<FileSystemResult> {
    if (!(await this.device.isRealPhone)) return failure('openfileFileError');
    const { status, fileNameFullPath: filePath = '' } = await this.fileExists(options);
    const opener = nativePlugin<{ open(file: { filePath: string; contentType: string }): Promise<void> }>(
      'FileOpener',
    );
    try {
      if (!status || !opener?.open) throw new Error('Nothing to open, or nothing to open it with');
      await opener.open({ filePath, contentType: this.getMimeType(options.fileType ?? '') });
      return { status: true, value: filePath };
    } catch {
      throw failure('openfileFileError');
    }
  }

  private download({ data, fileType, fileName }: WriteFileOptions): FileSystemResult {
    if (!data) throw failure('errorWhitoutData');
    const type = fileType || 'pdf';
    const name = fileName || `Document.${type}`;
    downloadBlob(base64toBlob(data, this.getMimeType(type)), name);
    return { status: true, value: name };
  }

  private async place({ fileName, path, directory }: FileOptions): Promise<Place> {
    const name = nameInside(fileName);
    return {
      path: path ? `${path}/${name}` : name,
      directory: await this.getFileSystemDirectoryDevices(directory),
    };
  }

  // Nothing uses these at present.

  async mkdir(options: FileOptions): Promise<FileSystemResult> {
    try {
      if (!(await this.device.isRealPhone)) return failure('mkdirFileError');
      const directory = await this.getFileSystemDirectoryDevices(options.directory);
      await this.native.mkdir({ path: options.path ?? '', directory, recursive: options.recursive });
      return { status: true };
    } catch (error) {
      return failure('mkdirFileError', { error });
    }
  }

  /** Makes room on a phone for a file that is about to be downloaded. */
  downloadFile(options: FileOptions): Promise<void> {
    return orFailure('downloadFileError', async () => {
      if (await this.device.isRealPhone) await this.deleteOnPhone(options);
    });
  }

  getFileSystemDirectoryDesktop(directory?: FileSystemDirectory): string {
    return DESKTOP_FOLDERS[directory ?? ''] ?? 'documents';
  }

  readonly base64toBlob = base64toBlob;
  readonly readFile: FileSystemSide['readFile'] = (options) => this.native.readFile(options);
  readonly appendFile: FileSystemSide['appendFile'] = (options) => this.native.appendFile(options);
  readonly rmdir: FileSystemSide['rmdir'] = (options) => this.native.rmdir(options);
  readonly readdir: FileSystemSide['readdir'] = (options) => this.native.readdir(options);
  readonly getUri: FileSystemSide['getUri'] = (options) => this.native.getUri(options);
  readonly stat: FileSystemSide['stat'] = (options) => this.native.stat(options);
  readonly rename: FileSystemSide['rename'] = (options) => this.native.rename(options);
  readonly copy: FileSystemSide['copy'] = (options) => this.native.copy(options);
}

/** Whoever shows a failure shows the record's message: nothing else may be thrown at them. */
async function orFailure<T>(code: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    throw isResult(error) ? error : failure(code, { error });
  }
}

/** A name that came with the document can't lead out of the folder that was meant for it. */
const nameInside = (fileName = '') =>
  fileName
    .replace('/', '')
    .split('/')
    .filter((part) => part !== '..')
    .join('/');

const isResult = (error: unknown): error is FileSystemResult =>
  typeof (error as FileSystemResult | undefined)?.message === 'string' && 'status' in (error as object);
