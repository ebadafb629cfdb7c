/*
 * Holds what the window says in Spanish, Catalan and English, and hands out one whole set for a
 * language code. Sentences that name a version are functions, so that each language can put the
 * number where its grammar wants it. Faults are keyed by the updater's own Fault type, which ties
 * this text to the reasons the updater can give. A code without a set of its own gets the Spanish
 * one.
 */
import type { Fault } from './updater';

/** What the window says by itself, for whoever works at it. */
interface Words {
  title: string;
  /** Whom to turn to. */
  tell: string;
  /**
   * A Fault added in the updater stops the type check here until each language has a sentence for
   * it.
   */
  faults: Record<Fault, (version: string) => string>;
  /** A version showed nothing, and another one has taken its place. */
  givenUp: (version: string, present: string) => string;
  /** There is no other one. */
  nothingShows: string;
  noNewer: string;
  noAnswer: string;
}

const LANGUAGES: Record<string, Words> = {
  es: {
    title: 'Versión de la consola',
    tell: 'Usted puede seguir trabajando. Avise a quien instaló la consola.',
    faults: {
      damaged: (version) => `La versión ${version} no se puede instalar: está dañada.`,
      unsigned: (version) =>
        `La versión ${version} no se puede instalar: no lleva la firma de la plataforma.`,
      noRoom: (version) => `La versión ${version} no cabe en el disco de este ordenador.`,
      // Takes no version, since the sentence is about the server. A function with fewer parameters
      // still fits the type, so callers can pass the version whatever the fault is.
      stranger: () =>
        'No se buscan versiones nuevas: este ordenador no reconoce el certificado del servidor.',
    },
    givenUp: (version, present) => `La versión ${version} no se ha podido abrir. Esta es la ${present}.`,
    nothingShows: 'La consola no ha podido arrancar. Avise a quien la instaló.',
    noNewer: 'La versión nueva todavía no está disponible.',
    noAnswer: 'El servidor de versiones no responde.',
  },
  ca: {
    title: 'Versió de la consola',
    tell: 'Podeu continuar treballant. Aviseu qui va instal·lar la consola.',
    faults: {
      damaged: (version) => `La versió ${version} no es pot instal·lar: està malmesa.`,
      unsigned: (version) =>
        `La versió ${version} no es pot instal·lar: no porta la signatura de la plataforma.`,
      noRoom: (version) => `La versió ${version} no cap al disc d'aquest ordinador.`,
      stranger: () =>
        'No es busquen versions noves: aquest ordinador no reconeix el certificat del servidor.',
    },
    givenUp: (version, present) => `La versió ${version} no s'ha pogut obrir. Aquesta és la ${present}.`,
    nothingShows: 'La consola no ha pogut arrencar. Aviseu qui la va instal·lar.',
    noNewer: 'La versió nova encara no està disponible.',
    noAnswer: 'El servidor de versions no respon.',
  },
  en: {
    title: 'Version of the console',
    tell: 'You can go on working. Tell whoever installed the console.',
    faults: {
      damaged: (version) => `Version ${version} can't be installed: it is damaged.`,
      unsigned: (version) => `Version ${version} can't be installed: the platform has not signed it.`,
      noRoom: (version) => `There is no room for version ${version} on this computer's disk.`,
      stranger: () => "Nobody looks for new versions: this computer doesn't know the server's certificate.",
    },
    givenUp: (version, present) => `Version ${version} could not be opened. This is ${present}.`,
    nothingShows: 'The console could not start. Tell whoever installed it.',
    noNewer: 'The new version is not available yet.',
    noAnswer: 'The server of new versions does not answer.',
  },
};

/**
 * The code has to match a key exactly: 'ca' gives Catalan, while 'fr' and also 'en-GB' find
 * nothing and end in Spanish.
 */
export const wordsIn = (language: string): Words => LANGUAGES[language] ?? LANGUAGES['es'];
