/*
 * Runs a Kamailio SIP server on the loopback address, so that telephones can register over
 * WebSocket and be put through to each other. The binary is unpacked once into a folder under dist
 * and used again as long as it is there. The accounts are written into a configuration file of its
 * own for each port, the server is started with it, and the port is tried until it accepts a
 * connection. The caller gets a function that stops the server, or undefined where the packages
 * can't be had, so both outcomes need handling.
 */
import { execFileSync, spawn } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';

const FOLDER = join(import.meta.dirname, '../dist/exchange');
const PACKAGES = ['kamailio', 'kamailio-websocket-modules'];

/** Extensions with their passwords. */
export type Accounts = Record<string, string>;

/** Registers telephones over WebSocket, and passes calls from one to the other. */
const configuration = (accounts: Accounts) => `#!KAMAILIO
log_stderror=yes
children=1
tcp_children=2
listen=tcp:127.0.0.1:PORT
tcp_accept_no_cl=yes
tcp_connection_lifetime=3605
${['tm', 'sl', 'pv', 'textops', 'siputils', 'auth', 'usrloc', 'registrar', 'nathelper', 'xhttp', 'websocket']
  .map((name) => `loadmodule "${name}.so"`)
  .join('\n')}

event_route[xhttp:request] { ws_handle_handshake(); }

request_route {
  if (is_method("REGISTER")) {
${Object.entries(accounts)
  .map(([extension, password]) => `    if ($tU == "${extension}") $var(password) = "${password}";`)
  .join('\n')}
    if (!pv_www_authenticate("$td", "$var(password)", "0")) { www_challenge("$td", "0"); exit; }
    set_contact_alias();
    save("location", "0x04");
    exit;
  }
  if (is_method("CANCEL")) { t_relay(); exit; }
  add_contact_alias();
  if (!has_totag()) {
    append_hf("X-Asterisk-Linkedid: $ci\\r\\nX-Asterisk-Uniqueid: 1-$ci\\r\\n");
    if (!lookup("location")) { sl_send_reply("404", "Not Found"); exit; }
  }
  handle_ruri_alias();
  t_on_reply("BACK");
  t_relay();
}

onreply_route[BACK] { add_contact_alias(); }
`;

/** The exchange's program, fetched without touching the system; nothing where that can't be done. */
function program(): { run: string; lib: string } | undefined {
  // The unpacked binary is itself the sign that the download is done; with it in place neither
  // apt-get nor dpkg is run.
  const run = join(FOLDER, 'usr/sbin/kamailio');
  if (!existsSync(run)) {
    try {
      mkdirSync(FOLDER, { recursive: true });
      // Only puts the .deb files into the folder and installs nothing, so no root rights are
      // needed. dpkg -x then unpacks them there, which gives the usr/sbin and usr/lib paths used
      // here.
      execFileSync('apt-get', ['download', ...PACKAGES], { cwd: FOLDER, stdio: 'ignore' });
      for (const file of readdirSync(FOLDER).filter((name) => name.endsWith('.deb'))) {
        execFileSync('dpkg', ['-x', file, '.'], { cwd: FOLDER, stdio: 'ignore' });
      }
    } catch {
      return undefined;
    }
  }
  // The folder below usr/lib is named after the machine's architecture, such as x86_64-linux-gnu,
  // so it is found by the kamailio folder inside it.
  const [machine] = readdirSync(join(FOLDER, 'usr/lib')).filter((name) =>
    existsSync(join(FOLDER, 'usr/lib', name, 'kamailio')),
  );
  return { run, lib: join(FOLDER, 'usr/lib', machine, 'kamailio') };
}

const answers = (port: number) =>
  new Promise<boolean>((resolve) => {
    // A refused connection resolves to false instead of rejecting, so the caller can simply ask
    // again.
    const line = connect(port, '127.0.0.1', () => line.end(() => resolve(true)));
    line.on('error', () => resolve(false));
  });

/** Starts a real telephone exchange, whose lines are those of others and not of this house. */
export async function startExchange(port: number, accounts: Accounts): Promise<(() => void) | undefined> {
  const found = program();
  if (!found) return undefined;
  const { run, lib } = found;
  const file = join(FOLDER, `exchange-${port}.cfg`);
  writeFileSync(file, configuration(accounts));
  // -A defines PORT for the configuration's preprocessor, which puts the number into the listen
  // line.
  const settings = ['-f', file, '-L', join(lib, 'modules'), '-A', `PORT=${port}`];
  // It ends with whoever has started it, also when that is killed.
  const child = spawn(
    'setpriv',
    ['--pdeathsig', 'TERM', run, ...settings, '-DD', '-E', '-m', '16', '-M', '4'],
    {
      env: { ...process.env, LD_LIBRARY_PATH: lib },
      stdio: 'ignore',
    },
  );
  const isUp = async (patience: number): Promise<boolean> => {
    if (await answers(port)) return true;
    // Gives up early once the server has exited by itself. Otherwise 200 tries with 50 ms between
    // them make about ten seconds.
    if (!patience || child.exitCode !== null) return false;
    await new Promise((resolve) => setTimeout(resolve, 50));
    return isUp(patience - 1);
  };
  if (!(await isUp(200))) throw new Error('The exchange does not start.');
  return () => void child.kill();
}
