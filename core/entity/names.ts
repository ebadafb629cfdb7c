/** Drops the marks around a name: "-" at either end (descending), "?" (optional), "|" (see `filter`). */
export function sanitizeEntityName(text: string): string {
  return text.replace(/^-/, '').replace(/-$/, '').replace(/\?$/, '').replace(/\|$/, '');
}

/** The property under which a row holds what the name stands for: no marks, and the alias if there is one. */
export function sanitizePropertyName(text: string): string {
  const name = sanitizeEntityName(text);
  return name.includes('->') ? name.split('->')[1] : name;
}

/** A table or column, and the name it goes by in one query: "proveedor->creador". */
export class AliasName {
  readonly name: string;
  readonly alias: string;

  constructor(name: string, alias = '') {
    ({ name: this.name, alias: this.alias } = alias ? { name, alias } : AliasName.parseName(name));
  }

  static parse(value: unknown): AliasName {
    if (typeof value === 'string') return new AliasName(value);
    if (value instanceof AliasName) return value.clone();
    throw new Error('Invalid argument for parse an AliasName');
  }

  static parseName(text: string): { name: string; alias: string } {
    const [name, alias = ''] = text.split('->');
    return { name, alias };
  }

  get aliasOrName(): string {
    return this.alias || this.name;
  }

  toUrl(): string {
    return this.alias ? `${this.name}->${this.alias}` : this.name;
  }

  clone(): AliasName {
    return new AliasName(this.name, this.alias);
  }
}
