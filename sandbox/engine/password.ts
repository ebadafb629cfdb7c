/*
 * Turns a password into `salt:hash` with scrypt and checks one by hashing it again with the stored
 * salt.
 */
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';

const COST = { N: 1024, r: 8, p: 1 };

export function hashPassword(password: string, salt = randomBytes(12).toString('hex')): string {
  return `${salt}:${scryptSync(password, salt, 32, COST).toString('hex')}`;
}

export function isPassword(password: unknown, hash: unknown): boolean {
  if (typeof password !== 'string' || typeof hash !== 'string') return false;
  const [salt, stored] = hash.split(':');
  const given = Buffer.from(hashPassword(password, salt).split(':')[1], 'hex');
  const kept = Buffer.from(stored ?? '', 'hex');
  // Lengths go first, as `timingSafeEqual` throws when they differ; a hash without a colon fails
  // here.
  return given.length === kept.length && timingSafeEqual(given, kept);
}
