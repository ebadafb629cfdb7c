import { patterns } from './patterns';
import { withStoredPhones } from './phone';
import { aheadAt, MINUTE_MS, twoDigits } from './timestamp';

export function capitalize(value: unknown): string {
  if (typeof value !== 'string') return '';
  return value.charAt(0).toUpperCase() + value.slice(1).toLowerCase();
}

export function uncapitalize(value: unknown): string {
  if (typeof value !== 'string') return '';
  return value.charAt(0).toLowerCase() + value.slice(1);
}

export function toLower<T>(text: T): T {
  return (typeof text === 'string' ? text.toLocaleLowerCase() : text) as T;
}

const ASCII = /^[\0-\x7f]*$/;

/** The text without accents: "Peña" gives "Pena". */
export function normalizeText(value: unknown): string {
  const text = String(value ?? '');
  return ASCII.test(text) ? text : text.normalize('NFD').replace(/[\u0300-\u036f]/g, '');
}

/** The text as people compare it: without accents and letter case. */
export const fold = (text: string): string => normalizeText(text.toLocaleLowerCase());

export function hasPunctuation(text: string): boolean {
  return text.search(patterns.punctuation) >= 0;
}

/** A phrase in double quotes, or a run without quotes and punctuation. */
const WORDS = /"([^"]*)"|[^\s.,/!$%^&*;:{}=\-_~()`"]+/g;

/** The words of a search text; a phrase in double quotes is one word. */
export function matchWords(text: string | null | undefined): string[] {
  if (!text) return [];
  return Array.from(text.matchAll(WORDS), ([run, phrase]) => phrase?.trim() ?? run).filter(Boolean);
}

/** What a search looks for: the words of its text, or the text as it stands. */
export function searchedWords(text: string | null | undefined, splitWords = true): string[] {
  const asked = withStoredPhones(text ?? '');
  return splitWords ? matchWords(asked) : asked ? [asked] : [];
}

export function toKebabCase(text: string): string {
  if (!text) return '';
  return text
    .trim()
    .split(/[\s.\-_:]/)
    .map((piece) => piece.replace(/[A-Z]/g, '-$&').toLocaleLowerCase())
    .join('-')
    .replace(/^-/, '')
    .replace(/--/g, '-');
}

export function toNormalizedKebabCase(value: unknown): string {
  return toKebabCase(String(value ?? ''))
    .split('-')
    .map((piece) => normalizeText(piece).replace(/\W/g, ''))
    .join('-');
}

export function toPascalCase(text: string): string {
  if (!text) return '';
  return (
    text.charAt(0).toUpperCase() +
    text.slice(1).replace(/[-_ ]([A-Za-z])/g, (_, letter: string) => letter.toUpperCase())
  );
}

export function toNormalizedPascalCase(value: unknown): string {
  return toPascalCase(normalizeText(value));
}

/** "Anna Puig", or the half that is known. */
export const fullName = (person: { nombre?: string | null; apellidos?: string | null } | null | undefined) =>
  [person?.nombre, person?.apellidos].filter(Boolean).join(' ');

/** What the back-end's wall clock shows, with its distance from Greenwich: "2024-05-01T09:30:00.000+02:00". */
export function getLocalISOString(date = new Date()): string {
  const ahead = aheadAt(date) / MINUTE_MS;
  const local = new Date(date.getTime() + ahead * MINUTE_MS).toISOString().slice(0, -1);
  const size = Math.abs(ahead);
  return `${local}${ahead < 0 ? '-' : '+'}${twoDigits(Math.floor(size / 60))}:${twoDigits(size % 60)}`;
}
