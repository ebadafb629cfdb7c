/*
 * Passes each call on to ApiUserStore and keeps no user data of its own. A service that extends it
 * and code that injects the store directly therefore see the same user, and the store alone
 * decides the order of reading, changing and erasing.
 */
import { Injectable } from '@angular/core';
import { AbstractBaseClass } from '../base/abstract-base-class';
import type { StoragePlugin } from '../plugins/storage.plugin';
import type { ApiDevice, ApiUser, StoredCredentials } from './api-user';
import { ApiUserStore } from './api-user-store';

/** What the application's user service inherits: everything the store knows of the signed-in user. */
@Injectable()
export abstract class AbstractUserService extends AbstractBaseClass {
  /**
   * Runs after the base constructor, which must have set the injector by then.
   */
  protected readonly store = this.injector.get(ApiUserStore);

  get storage(): StoragePlugin {
    return this.store.storage;
  }

  /**
   * Looks only in memory: before get() or set() has run it is empty, even if a user is stored.
   */
  get instant(): ApiUser | null | undefined {
    return this.store.instant;
  }

  get idreg(): number | 'new' {
    return this.store.idreg;
  }

  /**
   * Null may also mean that the storage couldn't be read.
   */
  get(): Promise<ApiUser | null | undefined> {
    return this.store.get();
  }

  set(user: ApiUser): Promise<ApiUser> {
    return this.store.set(user);
  }

  remove(): Promise<void> {
    return this.store.remove();
  }

  storeDevice(device: Partial<ApiDevice>): Promise<ApiUser> {
    return this.store.storeDevice(device);
  }

  getCredentials(): Promise<StoredCredentials | undefined> {
    return this.store.getCredentials();
  }

  setCredentials(credentials: StoredCredentials): Promise<void> {
    return this.store.setCredentials(credentials);
  }

  removeCredentials(): Promise<void> {
    return this.store.removeCredentials();
  }

  biometricValidationAllowed(): Promise<boolean> {
    return this.store.biometricValidationAllowed();
  }

  resolveToken(value: Partial<ApiUser> | null | undefined): string {
    return this.store.resolveToken(value);
  }

  hasPermission(name: string): boolean {
    return this.store.hasPermission(name);
  }

  isAbstractRole(role: number | readonly number[]): boolean {
    return this.store.isAbstractRole(role);
  }
}
