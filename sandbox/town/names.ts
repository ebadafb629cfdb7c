/*
 * Hands out Catalan and Spanish names for the streets, avenues and squares of a town, giving out
 * each list entry at most once. The three texts become arrays once, at load; each Names object
 * copies them and uses its copies up through take, which removes what it picks. When a list runs
 * dry, streets and squares fall back on numbered names from one shared counter, and avenues become
 * streets. Each request draws on random, so the order of calls decides which street gets which
 * name.
 */
import type { Random } from '../engine/random.ts';

/**
 * A line ending in a comma leaves an empty piece before the line break, which filter(Boolean)
 * drops. A name itself can't contain a comma.
 */
const list = (text: string) =>
  text
    .split(/[,\n]/)
    .map((name) => name.trim())
    .filter(Boolean);

/** What follows "Carrer", "Avinguda" or "Passeig"; the preposition belongs to the name. */
const NAMES = list(`
  Major, Nou, de la Creu, del Carme, de Sant Joan, de Sant Pere, de Santa Clara, de Sant Sebastià,
  de Sant Antoni, de Sant Josep, de Sant Martí, de Sant Roc, de Sant Ramon, de Santa Margarida,
  de Santa Llúcia, de Sant Isidre, de Sant Miquel, de Sant Jordi, de Sant Francesc, de Sant Jaume,
  del Forn, del Pou, de la Font, de la Sèquia, del Molí, de les Hortes, de la Pau, del Sol, de la Lluna,
  dels Pescadors, dels Mariners, de les Xarxes, de l'Àncora, del Far, del Timó, de la Barca, dels Corals,
  del Suro, dels Tapers, dels Boters, dels Forners, de la Indústria, del Progrés, del Treball, de l'Església,
  de les Escoles, de l'Estació, del Mercat, de la Llibertat, de la Muralla, del Castell, de la Torre,
  de Barcelona, de Girona, de Figueres, de Tarragona, de Lleida, de Mallorca, de València, de Perpinyà,
  de l'Empordà, del Montseny, de les Gavarres, del Montgrí, del Canigó, del Pirineu, del Ter, de l'Onyar,
  de Jaume I, de Pere III, de Ramon Llull, d'Ausiàs March, de Joanot Martorell, de Jacint Verdaguer,
  de Joan Maragall, d'Àngel Guimerà, de Pompeu Fabra, de Santiago Rusiñol, de Narcís Monturiol,
  d'Isaac Albéniz, de Pau Casals, d'Enric Granados, d'Enric Morera, de Josep Pla, de Mercè Rodoreda,
  de Caterina Albert, de Montserrat Roig, de Maria Aurèlia Capmany, de Joan Miró, de Salvador Espriu,
  d'Antoni Gaudí, de Lluís Domènech, d'Ildefons Cerdà, de Ramon Muntaner, de Roger de Llúria,
  de les Oliveres, dels Pins, dels Ametllers, dels Tarongers, de les Alzines, dels Xiprers, dels Lliris,
  de les Roses, de les Mimoses, de la Farigola, del Romaní, de la Garbinada, de la Tramuntana, del Gregal,
  del Llevant, del Migjorn, del Garbí, de Ponent, del Mestral, de l'Orient, dels Gavians, de les Orenetes,
  de Cuba, de l'Havana, de Puerto Rico, del Brasil, de França, d'Itàlia, de Sardenya, de Menorca,
  de les Ànimes, de la Quintana, del Puig, de la Riera, de la Riba, del Raval, de Dalt, de Baix, de la Roca,
  de Can Vidal, de Can Roure, del Mas Ros, del Mas Oliver, de la Vinya, del Trull, de l'Era, del Corral,
  Calle del Carmen, Calle de San Miguel, Calle de Cervantes, Calle de la Constitución, Calle de Goya,
  Calle de Velázquez, Calle de Sevilla, Calle de Granada`);

const AVENUES = list(`
  de Catalunya, de la Generalitat, de Jaume I, de Pompeu Fabra, de les Nacions, del Mediterrani, de Girona,
  d'Europa, de Pau Casals, de la Costa Brava, del Garbí, de Llevant, de les Gavarres, dels Països Catalans,
  de Josep Tarradellas, de l'Onze de Setembre, de la Pau, de l'Empordà, de Barcelona, de l'Estació`);

const SQUARES = list(`
  Major, Nova, del Mercat, de l'Església, de Catalunya, de la Vila, dels Països Catalans, de Sant Pere,
  de la Llibertat, del Doctor Fleming, de l'Estació, dels Pescadors, de la Sardana, de les Escoles,
  del Lleó, de Josep Pla, de la Peixateria, dels Pins`);

/** Gives each street of one town a name of its own; a large town's last streets are numbered. */
export class Names {
  private readonly left: Record<'street' | 'avenue' | 'square', string[]>;
  /**
   * Shared by street and square, so the numbers run on across both: de la Parcel·la 1 may be
   * followed by del Barri 2.
   */
  private spare = 0;

  constructor(private readonly random: Random) {
    // Copies, because take splices names out; on the module's own arrays a second town would start
    // with what the first had left.
    this.left = { street: [...NAMES], avenue: [...AVENUES], square: [...SQUARES] };
  }

  street(): string {
    const name = this.take('street') ?? `de la Parcel·la ${++this.spare}`;
    // Some entries bring their own Calle and stay as they are; Major becomes Carrer Major.
    return name.startsWith('Calle') ? name : `Carrer ${name}`;
  }

  avenue(): string {
    const name = this.take('avenue');
    // The fallback uses up a street name, or a number once those are gone too, so the result then
    // doesn't start with Avinguda.
    return name ? `Avinguda ${name}` : this.street();
  }

  square(): string {
    return `Plaça ${this.take('square') ?? `del Barri ${++this.spare}`}`;
  }

  /** Towns name their oldest streets alike, so the front of the list goes first. */
  private take(kind: 'street' | 'avenue' | 'square'): string | undefined {
    const names = this.left[kind];
    // The upper bound is 11 while twelve or more names remain, and 4 when five do. On an empty
    // list splice removes nothing, so name is undefined and the caller falls back.
    const [name] = names.splice(this.random.int(0, Math.min(names.length - 1, 11)), 1);
    return name;
  }
}
