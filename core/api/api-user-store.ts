import { inject, Injectable } from '@angular/core';
import { deepAssign } from '@core/util/deep';
import { inTurn } from '@core/util/in-turn';
import { goOnWith } from '@core/util/told';
import { Subject } from 'rxjs';
import { CredentialStorePlugin } from '../plugins/credential-store.plugin';
import { StoragePlugin } from '../plugins/storage.plugin';
import type { ApiDevice, ApiUser, StoredCredentials } from './api-user';
import { dropChannelCredentials } from './channel-credentials';

const USER = 'api_user';
const CREDENTIALS = 'user_credentials';
const BIOMETRIC = 'allowBiometricValidation';

/** The signed-in user, in memory and, since the record holds the session's token, in the device's protected storage. */
@Injectable({ providedIn: 'root' })
export class ApiUserStore {
  readonly storage = inject(StoragePlugin);
  private readonly vault = inject(CredentialStorePlugin);

  user: ApiUser | null | undefined;
  readonly userUpdated = new Subject<ApiUser>();
  /** Says who is gone. */
  readonly userRemoved = new Subject<number | void>();

  /** Counts who came and went, so that a slow reading never brings back a user who has left. */
  private changes = 0;
  /** Until the record of somebody who left is gone, there is nothing to read: it would bring them back. */
  private erasing?: Promise<void>;
  private permissions = { list: undefined as string[] | undefined, names: new Set<string>() };

  get instant(): ApiUser | null | undefined {
    return this.user;
  }

  get idreg(): number | 'new' {
    return this.user?.idreg || 'new';
  }

  /** The user in memory or the stored one; null when the storage can't be read. */
  async get(): Promise<ApiUser | null | undefined> {
    const { changes } = this;
    if (!this.user) await this.erasing;
    if (this.user) return this.user;
    try {
      const stored = await this.vault.get<ApiUser>(USER);
      if (changes === this.changes) this.user = stored;
      return this.user;
    } catch {
      return null;
    }
  }

  /** Who is stored now. For a window in which nobody is signed in: others may have changed it. */
  readAnew(): Promise<ApiUser | null | undefined> {
    this.user = undefined;
    return this.get();
  }

  async set(user: ApiUser): Promise<ApiUser> {
    this.changes++;
    const isNewcomer = this.user?.idreg !== user.idreg;
    this.user = dropChannelCredentials(user);
    const allowed = !!user.device?.security?.allowBiometricValidation;
    await Promise.all([
      this.storage.set(BIOMETRIC, { allowed }),
      this.changeStored(isNewcomer || user.idreg, () => this.vault.set(USER, user)).catch(
        (error: unknown) => {
          console.warn('ApiUserStore.set() => the session lasts as long as this window', error);
        },
      ),
    ]);
    this.userUpdated.next(user);
    return user;
  }

  /** Forgets the user; the remembered credentials and the biometric switch stay. */
  async remove(): Promise<void> {
    this.changes++;
    const idreg = this.user?.idreg;
    this.user = undefined;
    this.userRemoved.next(idreg);
    const erased = this.changeStored(idreg ?? true, () => this.vault.remove(USER));
    this.erasing = erased.catch(() => undefined);
    await erased;
  }

  /**
   * Another window of the same user may hold a newer record, with a newer token. Answers whether the stored one is
   * still this user's.
   */
  async reread(): Promise<boolean> {
    const stored = await this.vault.get<ApiUser>(USER).catch(goOnWith());
    const isOwn = !!stored && stored.idreg === this.user?.idreg;
    if (isOwn) this.user = stored;
    return isOwn;
  }

  /**
   * The windows of a browser share one stored record. It is whose who signed in last; anybody else's window leaves it
   * alone.
   */
  private changeStored(owner: number | true, change: () => Promise<void>): Promise<void> {
    return inTurn(USER, async () => {
      if (owner === true || (await this.vault.get<ApiUser>(USER))?.idreg === owner) await change();
    });
  }

  async storeDevice(device: Partial<ApiDevice>): Promise<ApiUser> {
    const user = await this.get();
    if (!user) throw new Error('User is undefined!');
    user.device = deepAssign(user.device ?? {}, device);
    return this.set(user);
  }

  getCredentials(): Promise<StoredCredentials | undefined> {
    return this.vault.get<StoredCredentials>(CREDENTIALS);
  }

  setCredentials(credentials: StoredCredentials): Promise<void> {
    return this.vault.set(CREDENTIALS, credentials);
  }

  /** What somebody now signs in with takes the place of what is remembered here of the same person. */
  async replaceCredentials(email: string, changed: Partial<StoredCredentials>): Promise<void> {
    const stored = await this.getCredentials().catch(goOnWith());
    if (stored?.email.toLowerCase() === email.toLowerCase())
      await this.setCredentials({ ...stored, ...changed });
  }

  removeCredentials(): Promise<void> {
    return this.vault.remove(CREDENTIALS);
  }

  async biometricValidationAllowed(): Promise<boolean> {
    return !!(await this.storage.get<{ allowed?: boolean }>(BIOMETRIC))?.allowed;
  }

  /** The session token of a user, or of an answer that carries one. */
  resolveToken(value: Partial<ApiUser> | null | undefined): string {
    return value?.apiToken || value?.token || value?.device?.apiToken || '';
  }

  /** Asked thousands of times by a page full of rows. */
  hasPermission(name: string): boolean {
    const list = this.user?.permissions;
    if (!Array.isArray(list)) return false;
    if (list !== this.permissions.list) this.permissions = { list, names: new Set(list) };
    return this.permissions.names.has(name);
  }

  isAbstractRole(role: number | readonly number[]): boolean {
    const own = this.user?.idAbstractRole;
    return !!this.user && (Array.isArray(role) ? role.includes(own) : role === own);
  }
}
