/*
 * Checks FileSystemPlugin in two settings: off a phone, where writing a file becomes a download
 * started by a clicked link, and on a phone, where the Filesystem and FileOpener plug-ins are
 * faked over a plain object of paths and contents. Outcomes are mostly compared as records with a
 * status and a value or message. The last test covers the base64 conversion by itself.
 */
import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { leavePlatform, standOn } from '@core/testing/platform';
import { FileSystemDirectory, FileSystemPlugin, WriteFileOptions } from './file-system.plugin';
import { base64toBlob } from './web/base64';

const open = () => {
  TestBed.configureTestingModule({ providers: [provideCore()] });
  return TestBed.inject(FileSystemPlugin);
};

const bytesOf = (blob: Blob) =>
  new Promise((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve(new Uint8Array(reader.result as ArrayBuffer));
    reader.readAsArrayBuffer(blob);
  });

describe('FileSystemPlugin', () => {
  afterEach(leavePlatform);

  describe('off a phone', () => {
    /** The downloads that the page starts: name, type and text. */
    const downloads: string[][] = [];

    beforeEach(() => {
      standOn('desktop');
      // The array is shared by the tests of this block, so it is emptied in place.
      downloads.length = 0;
      let blob!: Blob;
      // Keeps the blob for the click spy below, which works only if the address is made before the
      // link is clicked.
      URL.createObjectURL = (given) => ((blob = given as Blob), 'blob:1');
      URL.revokeObjectURL = () => undefined;
      // A plain function, since an arrow function would not get the clicked link as `this`.
      vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
        // The third item is the size in bytes; the 'hola' written below decodes to 4.
        downloads.push([this.download, blob.type, String(blob.size)]);
      });
    });

    const sheet = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
    // Without a name the file becomes 'Document' plus the type as its extension; without a type
    // the name's extension decides; a full MIME type is taken as given.
    it.each<[WriteFileOptions, string, string]>([
      [{ fileType: 'xlsx' }, 'Document.xlsx', sheet],
      [{ fileName: 'factura 7.pdf' }, 'factura 7.pdf', 'application/pdf'],
      [{ fileName: 'iva.csv', fileType: 'text/csv' }, 'iva.csv', 'text/csv'],
    ])('%j downloads as %s of type %s', async (options, name, type) => {
      expect(await open().writeFile({ data: btoa('hola'), ...options })).toEqual({
        status: true,
        value: name,
      });
      expect(downloads).toEqual([[name, type, '4']]);
    });

    it('says what it can not do', async () => {
      const files = open();
      await expect(files.writeFile({ fileName: 'a.pdf' })).rejects.toEqual({
        status: false,
        message: 'FileSystemPlugin.errorWhitoutData',
      });
      // The exclamation mark is no base64 character, so the text can not be decoded; further
      // properties of the record stay unchecked.
      await expect(files.writeFile({ data: 'no base64 at all!' })).rejects.toMatchObject({
        status: false,
        message: 'FileSystemPlugin.writeFileError',
      });
      // Unlike the writes above, these two resolve with a message instead of rejecting.
      expect((await files.fileExists({ fileName: 'a.pdf' })).message).toBe(
        'FileSystemPlugin.isfileExistNotFound',
      );
      expect((await files.mkdir({ path: 'facturas' })).message).toBe('FileSystemPlugin.mkdirFileError');
    });
  });

  describe('on a phone', () => {
    /** A phone's files by folder and path. */
    function phone(platform: 'ios' | 'android', files: Record<string, string>) {
      const at = ({ directory, path }: { directory: string; path: string }) => `${directory}/${path}`;
      standOn(platform, {
        Filesystem: {
          readdir: async (place: { directory: string; path: string }) => {
            // Ends the folder in exactly one slash, so 'DATA/facturas' lists 'DATA/facturas/7.pdf'
            // as '7.pdf' but passes over a neighbour such as 'DATA/facturas2'.
            const folder = at(place).replace(/\/?$/, '/');
            const names = Object.keys(files).filter((file) => file.startsWith(folder));
            return { files: names.map((file) => ({ name: file.slice(folder.length) })) };
          },
          getUri: async (place: { directory: string; path: string }) => ({ uri: `file://${at(place)}` }),
          deleteFile: async (place: { directory: string; path: string }) => void delete files[at(place)],
          writeFile: async (options: { directory: string; path: string; data: string }) => {
            // Refuses to overwrite, so the replacing test passes only if the old file is deleted
            // first.
            if (files[at(options)]) throw new Error('exists');
            files[at(options)] = options.data;
            return { uri: `file://${at(options)}` };
          },
        },
        FileOpener: {
          open: async ({ filePath }: { filePath: string }) => {
            if (!filePath) throw new Error('nothing to open');
          },
        },
      });
      return files;
    }

    it('replaces a file of the same name and opens it', async () => {
      const stored = phone('android', { 'DATA/facturas/7.pdf': 'old' });
      const file = { fileName: '/7.pdf', path: 'facturas', directory: FileSystemDirectory.Data };
      const files = open();
      const value = 'file://DATA/facturas/7.pdf';
      expect(await files.writeFile({ ...file, data: 'new' })).toEqual({ status: true, value });
      expect(stored).toEqual({ 'DATA/facturas/7.pdf': 'new' });
      expect(await files.openfile(file)).toEqual({ status: true, value });
      await expect(files.openfile({ ...file, fileName: 'other.pdf' })).rejects.toEqual({
        status: false,
        message: 'FileSystemPlugin.openfileFileError',
      });
    });

    it('keeps a document in its folder, whatever its name says', async () => {
      const stored = phone('ios', {});
      const file = { fileName: '/../../user.db', path: 'facturas', directory: FileSystemDirectory.Data };
      // Resolved literally, 'DATA/facturas/../../user.db' would leave DATA altogether. The fake
      // resolves nothing, so the stored key shows the exact path it was handed.
      await open().writeFile({ ...file, data: 'x' });
      expect(Object.keys(stored)).toEqual(['DATA/facturas/user.db']);
    });

    it.each([
      ['android', 'EXTERNAL'],
      ['ios', 'DOCUMENTS'],
    ] as const)('keeps downloads of %s in %s', async (platform, folder) => {
      phone(platform, {});
      expect(await open().getFileSystemDirectoryDevices(FileSystemDirectory.Download)).toBe(folder);
    });
  });

  it.each([
    ['writeFile', 'writeFileError'],
    ['deleteFile', 'writeFileError'],
    ['openfile', 'openfileFileError'],
    ['downloadFile', 'downloadFileError'],
  ] as const)('%s fails with a record also where the device gives no answer', async (operation, code) => {
    // The same error object must come back inside the record. No data is passed to writeFile
    // either, yet the code expected is not the one for missing data.
    const error = new Error('mute');
    standOn('android', { Device: { getInfo: () => Promise.reject(error) } });
    const failed = { status: false, message: `FileSystemPlugin.${code}`, error };
    await expect(open()[operation]({ fileName: 'a.pdf' })).rejects.toEqual(failed);
    leavePlatform();
  });

  it('turns base64 into the very same bytes, whatever the slices', async () => {
    // Every byte value occurs, and 5000 is not a multiple of 3, so the base64 text ends in
    // padding.
    const bytes = Uint8Array.from({ length: 5000 }, (_, index) => index % 256);
    const base64 = btoa(String.fromCharCode(...bytes));
    // 0 is no usable slice size, 7 leaves 2 bytes over (714 × 7 = 4998), 5000 fits exactly and
    // 9000 is larger than the data.
    for (const size of [undefined, 0, 7, 5000, 9000]) {
      const blob = base64toBlob(base64, 'a/b', size);
      expect(await bytesOf(blob)).toEqual(bytes);
      expect(blob.type).toBe('a/b');
    }
  });
});
