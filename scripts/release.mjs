import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { buildClient, installPackages, root, run, Unprepared } from './prepare.mjs';

/**
 * npm run release -- <key file>      the built client, packed and signed for the desks of a deployment
 *
 * Makes the key where there is none yet. This folder is copied to every desk: the key never lies in it.
 */

const USAGE = 'npm run release -- ../quendra-keys/release-key.pem';

/** Also by a link: what counts is where the file is. */
function isInside(file) {
  const folder = dirname(resolve(file));
  const place = existsSync(file) ? realpathSync(file) : existsSync(folder) ? realpathSync(folder) : folder;
  const way = relative(realpathSync(root), place);
  return !isAbsolute(way) && way.split(sep)[0] !== '..';
}

function signingKey(file) {
  if (!existsSync(file)) {
    const { privateKey } = generateKeyPairSync('ed25519');
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, privateKey.export({ format: 'pem', type: 'pkcs8' }), { mode: 0o600 });
    console.log(`A new key is in ${file}. Keep it: desks take nothing that another one has signed.`);
  }
  return createPrivateKey(readFileSync(file));
}

try {
  const [keyFile] = process.argv.slice(2);
  if (!keyFile) throw new Unprepared(`Name the file of the signing key: ${USAGE}`);
  if (isInside(keyFile)) {
    throw new Unprepared(
      `${keyFile} lies in the console's own folder, which goes to every desk. Keep the key elsewhere: ${USAGE}`,
    );
  }
  installPackages();
  buildClient();
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const key = signingKey(resolve(keyFile));

  const place = join(root, 'dist', 'release');
  rmSync(place, { recursive: true, force: true });
  mkdirSync(place, { recursive: true });
  const name = `quendra-${version}.tar`;
  // Each desk has its own configuration. Named from here: to some kinds of tar "C:" is another machine.
  const content = ['--exclude=./assets/environment.json', '-C', 'dist/app', '.'];
  if (!run('tar', ['-cf', `dist/release/${name}`, ...content])) throw new Unprepared('tar failed.');
  const sha256 = createHash('sha256')
    .update(readFileSync(join(place, name)))
    .digest('hex');
  const signature = sign(null, Buffer.from(`${version} ${sha256}`), key).toString('base64');
  writeFileSync(join(place, 'feed.json'), JSON.stringify({ version, url: name, sha256, signature }, null, 2));

  const updateKey = createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64');
  console.log(`dist/release holds ${name} and feed.json. The desks need "updateKey": "${updateKey}"`);
} catch (error) {
  console.error(error instanceof Unprepared ? error.message : error);
  process.exit(1);
}
