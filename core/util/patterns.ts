/** What people may type into the fields of the console. */
export const patterns = {
  int: /^[+-]?(?:0|[1-9]\d*)$/,
  intZeroOrPositive: /^\+?(?:0|[1-9]\d*)$/,
  intPositive: /^\+?[1-9]\d*$/,
  onlyNumbers: /^\d+$/,
  float: /^[+-]?(?:\d+(?:\.\d+)?|\.\d+)$/,
  floatZeroOrPositive: /^\+?(?:\d+(?:\.\d+)?|\.\d+)$/,
  floatPositive: /^(?:0?\.0*[1-9]\d*|[1-9]\d*(?:\.\d+)?)$/,
  /** Finds every occurrence, so its `test` remembers a position: ask `hasPunctuation` instead. */
  punctuation: /[\s.,/!$%^&*;:{}=\-_~()`]/g,
  phoneNumber: /^\+*\(?\d{1,4}\)?[\d\s\-./]{3,18}$/,
  flightNumber: /^(?:[A-Za-z]{2,3}|[A-Za-z]\d|\d[A-Za-z])\d{3,5}[A-Za-z]?$/,
  password: /^(?=.*[a-z])(?=.*[A-Z])(?=.*\d).{8,}$/,
  email:
    /^(?=.{1,254}$)(?=.{1,64}@)[\w`!#$%&'*+/=?^{|}~-]+(?:\.[\w`!#$%&'*+/=?^{|}~-]+)*@[A-Za-z\d](?:[A-Za-z\d-]{0,61}[A-Za-z\d])?(?:\.[A-Za-z\d](?:[A-Za-z\d-]{0,61}[A-Za-z\d])?)*$/,
  IBAN: /[A-Z]{2} ?\d{2}(?: ?\d{4}){5}/,
  CIF: /^[ABCDEFGHJKLMNPQRSUVW]\d{7}[\dA-J]$/,
  NIF: /^\d{8}[A-Z]$/,
  NIE: /^[XYZ]\d{7,8}[A-Z]$/,
  NIF_NIE: /^(?:\d{8}|[XYZ]\d{7,8})[A-Z]$/,
};

/**
 * The record below is keyed by a closed union of country codes, so each code must have an entry,
 * and a new country needs its code in that union before the compiler takes it.
 */
interface IdentificationFormat {
  name: string;
  description: string;
  /**
   * Letters are matched in upper case only, so lower-case input has to be raised first. The French
   * one takes its groups with or without single spaces between them. There is no `g` flag, so
   * `test` remembers no position and the shared expression can be asked repeatedly.
   */
  pattern: RegExp;
  /**
   * Written the way people write it: the French one has spaces between its groups, the Portuguese
   * one is eight bare digits.
   */
  example: string;
}

/** Personal identification numbers by country code. */
export const nationalIdentificationNumber: Record<'es' | 'fr' | 'it' | 'pt', IdentificationFormat> = {
  es: {
    name: 'NIF',
    description: 'Número de identificación fiscal',
    pattern: /[\dXMLKY]\d{7}[A-Z]/,
    example: '99999999-R',
  },
  fr: {
    name: 'NIR',
    description: 'Social security number (INSEE)',
    pattern: /[12] ?\d{2} ?[01235]\d ?[\dA-Z]{5} ?\d{3} ?\d{2}/,
    example: '1 51 02 46102 043 25',
  },
  it: {
    name: 'CF',
    description: 'Codice fiscale',
    pattern: /[A-Z]{6}\d{2}[A-EHLMPR-T]\d{2}[A-Z\d]{5}/,
    example: 'PLDTLL47S04L424T',
  },
  pt: { name: 'CC', description: 'Cartão de cidadão', pattern: /^\d{8}$/, example: '25534512' },
};
