import { spawn } from 'node:child_process';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';

/** Keeps one key where only this user can reach it. */
export interface KeyKeeper {
  /** The key, or nothing when none was ever written; fails when the place can't be read now. */
  read(): Promise<Buffer | undefined>;
  write(key: Buffer): Promise<void>;
}

/**
 * The system's protected storage holds the key where there is one that answers. Elsewhere it stands in a file
 * that only its owner can read.
 */
export function systemKeyKeeper(file: string, platform = process.platform): KeyKeeper {
  const system = SYSTEMS[platform]?.(`${file}.protected`);
  return {
    async read() {
      const plain = await readKeyFile(file);
      return plain ?? system?.read();
    },
    async write(key) {
      try {
        if (!system) throw new Error('No protected storage on this system.');
        await system.write(key);
        await rm(file, { force: true });
      } catch {
        await writeKeyFile(file, key);
      }
    },
  };
}

const SYSTEMS: Partial<Record<NodeJS.Platform, (file: string) => KeyKeeper>> = {
  linux: () => ({
    async read() {
      // "Not found" and "no keyring here" both end in an error; with neither there was never a key.
      const found = await run('secret-tool', ['lookup', 'application', 'quendra']).catch(() => '');
      return found ? Buffer.from(found, 'base64') : undefined;
    },
    async write(key) {
      const label = ['store', '--label=Quendra', 'application', 'quendra'];
      await run('secret-tool', label, key.toString('base64'));
    },
  }),

  darwin: () => ({
    async read() {
      const ask = ['find-generic-password', '-s', 'Quendra', '-a', 'credentials', '-w'];
      const found = await run('security', ask).catch(() => '');
      return found ? Buffer.from(found, 'base64') : undefined;
    },
    async write(key) {
      // Given as a command on the input, so that the key never shows in the list of processes.
      const command = `add-generic-password -U -s Quendra -a credentials -w ${key.toString('base64')}\n`;
      await run('security', ['-i'], command);
    },
  }),

  win32: (file) => ({
    async read() {
      const sealed = await readKeyFile(file);
      return sealed && Buffer.from(await dataProtection('Unprotect', sealed), 'base64');
    },
    async write(key) {
      await writeKeyFile(file, Buffer.from(await dataProtection('Protect', key), 'base64'));
    },
  }),
};

/** Windows ties the bytes to the signed-in user. */
function dataProtection(operation: 'Protect' | 'Unprotect', bytes: Buffer): Promise<string> {
  const script = `Add-Type -AssemblyName System.Security;
    $bytes = [Convert]::FromBase64String([Console]::In.ReadLine());
    [Convert]::ToBase64String([Security.Cryptography.ProtectedData]::${operation}($bytes, $null, 'CurrentUser'))`;
  const flags = ['-NoProfile', '-NonInteractive', '-Command', script];
  return run('powershell.exe', flags, `${bytes.toString('base64')}\n`);
}

function run(command: string, args: string[], input = ''): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { stdio: ['pipe', 'pipe', 'ignore'] });
    // Not spawn's own time limit: for a program that isn't there it would keep this one running.
    setTimeout(() => child.kill(), 60_000).unref();
    let output = '';
    child.stdout.on('data', (text: Buffer) => (output += text));
    child.on('error', reject);
    child.on('close', (code) =>
      code === 0 ? resolve(output.trim()) : reject(new Error(`${command} failed.`)),
    );
    child.stdin.on('error', reject);
    child.stdin.end(input);
  });
}

const readKeyFile = (file: string): Promise<Buffer | undefined> =>
  readFile(file).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });

async function writeKeyFile(file: string, key: Buffer) {
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  await writeFile(file, key, { mode: 0o600 });
}
