/*
 * Turns a zone rule into a capitalized line of single words, numbered by position. Plain words
 * come from translated phrases and tagged ones from the names of places, so a template can style
 * them apart. A rule marked invalid gives only a phrase about what is missing. Nothing is kept
 * between calls, and the rule isn't changed.
 */
import { REGLA_ZONA_ALLOW } from '@core/constants/places';
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { capitalize } from '@core/util/text';

/** What the summary of a zone rule reads of it. */
export interface SummarizedRegla {
  /**
   * Whatever isn't the allowing value, null included, reads as a denial.
   */
  efecto?: number | null;
  tipoServicio?: number | null;
  /**
   * An id counts only together with its loaded record below; either alone adds no words.
   */
  idPoblacionRecogida?: number | null;
  poblacionRecogida?: SummarizedPoblacion | null;
  idZonaRecogida?: number | null;
  zonaRecogida?: SummarizedZona | null;
  idPoblacionDestino?: number | null;
  poblacionDestino?: SummarizedPoblacion | null;
  idZonaDestino?: number | null;
  zonaDestino?: SummarizedZona | null;
}
interface SummarizedPoblacion {
  locality?: string | null;
  aliasLocality?: string | null;
}
interface SummarizedZona {
  nombre?: string | null;
  descripcion?: string | null;
}

/** One word of a summary. */
export interface ZonaReglaSummaryToken {
  /**
   * Its place in the summary, from 0, so it is unique only within one summary.
   */
  id: number;
  text: string;
  /** "tag" for the words of a town's or zone's name. */
  kind: 'text' | 'tag';
}

export interface ZonaReglaSummaryOptions {
  /** Begin with whether it allows or denies. */
  includeEffect?: boolean;
  /** False for a rule that isn't finished. */
  valid?: boolean;
}

type Word = Omit<ZonaReglaSummaryToken, 'id'>;

const SERVICES = new Map<unknown, string>([
  [TIPO_SERVICIO_RESERVA, 'reservations'],
  [TIPO_SERVICIO_SOLICITUD, 'requests'],
]);

/**
 * Empty pieces are dropped, so double spaces add no words and an empty name gives an empty list.
 */
const wordsOf = (text: string, kind: Word['kind']): Word[] =>
  text
    .split(' ')
    .filter(Boolean)
    .map((word) => ({ text: word, kind }));

/** "Permitidas las reservas con recogida en zona Aeropuerto": a rule in words, each of which can be drawn apart. */
export function summarizeZonaRegla(
  rule: SummarizedRegla,
  { includeEffect, valid }: ZonaReglaSummaryOptions,
  translate: (key: string) => string,
): ZonaReglaSummaryToken[] {
  const say = (key: string) => wordsOf(translate(`zonasReglas.summary.${key}`), 'text');
  const numbered = (words: Word[]) => words.map((word, id) => ({ ...word, id }));
  // Only an explicit false ends here; without the option the rule is put into words as it stands.
  if (valid === false) {
    const { idPoblacionRecogida, idZonaRecogida, idPoblacionDestino, idZonaDestino } = rule;
    const isBegun = idPoblacionRecogida || idZonaRecogida || idPoblacionDestino || idZonaDestino;
    return numbered(say(`missing.${isBegun ? 'invalid' : 'location'}`));
  }
  // The town wins when both are there. Only a zone gets a leading word that says what it is.
  const place = (
    idTown: unknown,
    town?: SummarizedPoblacion | null,
    idZone?: unknown,
    zone?: SummarizedZona | null,
  ) => {
    if (idTown && town) return wordsOf(town.locality || town.aliasLocality || '', 'tag');
    if (idZone && zone)
      return [...say('location.zone'), ...wordsOf(zone.nombre || zone.descripcion || '', 'tag')];
    return [];
  };
  const from = place(
    rule.idPoblacionRecogida,
    rule.poblacionRecogida,
    rule.idZonaRecogida,
    rule.zonaRecogida,
  );
  const to = place(rule.idPoblacionDestino, rule.poblacionDestino, rule.idZonaDestino, rule.zonaDestino);
  const service = SERVICES.get(rule.tipoServicio) ?? 'services';
  const effect = rule.efecto === REGLA_ZONA_ALLOW ? 'allow' : 'deny';
  // Pickup only, effect included, for a reservation allowed in zone "Aeropuerto":
  // effect.allow.reservations, service.reservations, location.pickup, location.zone, then the tag.
  // A destination is joined by other words when a pickup precedes it.
  const [first, ...others] = [
    ...(includeEffect ? say(`effect.${effect}.${service}`) : []),
    ...say(`service.${service}`),
    ...(from.length ? [...say('location.pickup'), ...from] : []),
    ...(to.length ? [...say(from.length ? 'location.andDestination' : 'location.destination'), ...to] : []),
  ];
  // Capitalized only once all is joined, since the first word depends on whether the effect is
  // included. Numbering comes last for the same reason.
  return numbered(first ? [{ ...first, text: capitalize(first.text) }, ...others] : []);
}
