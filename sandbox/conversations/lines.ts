/** What people write who want a taxi, and what the assistant asks them. `{from}`, `{to}`, `{people}`, `{name}`. */
export interface Lines {
  /** The first words: with the address, and without it. */
  whole: readonly string[];
  /**
   * None of these gives the pick-up address, though some name the destination, so the client still
   * has to be asked where they are.
   */
  vague: readonly string[];
  /**
   * Each line must contain {from}, as those of whole do: clientReads looks for the address in what
   * the client wrote, and without it would take the address as still untold.
   */
  from: readonly string[];
  to: readonly string[];
  /**
   * Wish draws a number from 2 to 5, so the wording can always be plural.
   */
  people: readonly string[];
  when: readonly string[];
  /**
   * Filled with the name of the user or passenger behind the session, or with the fallback that
   * the creator of the Wish passes.
   */
  name: readonly string[];
  /**
   * Answers a promise that the taxi is coming, such as "6 min".
   */
  good: readonly string[];
  /**
   * The reply to words that fit no pattern, once the address has been told.
   */
  fine: readonly string[];
  /** Nobody answers: twice, and then they leave. */
  waiting: readonly [readonly string[], readonly string[], readonly string[]];
  /**
   * Sent as they stand, without passing through Wish.say, so a placeholder here would reach the
   * client unfilled. The client reads where and people through meaningOf, so in each language
   * their wording has to fit the patterns for from and people. The text of handOver must differ
   * from the other two, because assist compares against it to know when to switch itself off.
   */
  assistant: { where: string; people: string; handOver: string };
}

/**
 * The position matters: Wish picks from the indexes 0, 0, 0, 1, 1, 2, so the first language comes
 * up half the time, the second a third and the third a sixth, and a further entry would stay
 * unused until its index is added there. The first text of each list is also part of the seed that
 * picks a line, so changing it can change which lines existing conversations use. The waiting
 * lines hold no placeholders, since timesAsked compares them with the stored messages word for
 * word.
 */
export const LINES: readonly Lines[] = [
  {
    whole: [
      'Bona tarda, necessito un taxi a {from}. Som {people}.',
      'Hola! Em podeu enviar un taxi a {from}? Vaig a {to}',
      'Bon dia, un taxi ara mateix a {from} si us plau',
    ],
    vague: [
      'Hola, necessito un taxi',
      'Bona nit! Hi ha algun taxi lliure?',
      'Hola\nEm cal un taxi per anar a {to}',
    ],
    from: ['Soc a {from}', '{from}, davant de la porta', 'A {from}'],
    to: ['Vaig a {to}', 'Cap a {to}'],
    people: ['Som {people}', '{people}, i dues maletes'],
    when: ['Ara mateix, si pot ser', 'Com més aviat millor'],
    name: ['{name}', 'A nom de {name}'],
    good: ['Perfecte, gràcies! Baixo de seguida', 'Genial, moltes gràcies', 'Molt bé, espero a fora'],
    fine: ["D'acord", 'Molt bé', 'Ok 👍'],
    waiting: [
      ['Hola? Hi ha algú?', 'Bon dia??'],
      ['Porto una bona estona esperant…', 'Que no hi ha ningú?'],
      ['Deixeu-ho, ja n’he trobat un altre', 'Res, hi vaig a peu'],
    ],
    assistant: {
      where: 'Hola! Soc l’assistent virtual. A quina adreça us recollim?',
      people: 'Quantes persones sou?',
      handOver: 'Gràcies. Us atén de seguida un operador.',
    },
  },
  {
    whole: [
      'Buenas tardes, necesito un taxi en {from}. Somos {people}.',
      'Hola, ¿me pueden mandar un taxi a {from}? Voy a {to}',
      'Buenos días, un taxi cuanto antes en {from}, por favor',
    ],
    vague: ['Hola, necesito un taxi', '¿Tienen algún taxi libre?', 'Buenas\nQuería un taxi para ir a {to}'],
    from: ['Estoy en {from}', '{from}, en la puerta', 'En {from}'],
    to: ['Voy a {to}', 'Hasta {to}'],
    people: ['Somos {people}', '{people}, y un carrito de bebé'],
    when: ['Ahora mismo, si puede ser', 'Lo antes posible'],
    name: ['{name}', 'A nombre de {name}'],
    good: ['¡Perfecto, gracias! Ya bajo', 'Genial, muchas gracias', 'Muy bien, espero fuera'],
    fine: ['De acuerdo', 'Vale', 'Ok 👍'],
    waiting: [
      ['¿Hola? ¿Hay alguien?', '¿Me leen?'],
      ['Llevo un buen rato esperando…', 'Es que tengo prisa'],
      ['Déjenlo, ya he encontrado otro', 'Nada, me voy andando'],
    ],
    assistant: {
      where: '¡Hola! Soy el asistente virtual. ¿En qué dirección le recogemos?',
      people: '¿Cuántas personas son?',
      handOver: 'Gracias. Enseguida le atiende un operador.',
    },
  },
  {
    whole: [
      'Hello, I need a taxi at {from}. We are {people}.',
      'Hi! Could you send a taxi to {from}? Going to {to}',
      'Good evening, one taxi at {from} please, as soon as possible',
    ],
    vague: ['Hi, I need a taxi', 'Hello, do you have a free cab?', 'Hello\nI would like a taxi to {to}'],
    from: ['I am at {from}', '{from}, at the entrance', 'At {from}'],
    to: ['I am going to {to}', 'To {to}'],
    people: ['We are {people}', '{people}, with two suitcases'],
    when: ['Right now, if possible', 'As soon as you can'],
    name: ['{name}', 'The name is {name}'],
    good: ['Perfect, thank you! Coming down', 'Great, thanks a lot', 'Lovely, I will wait outside'],
    fine: ['All right', 'Okay', 'Ok 👍'],
    waiting: [
      ['Hello? Anybody there?', 'Are you there?'],
      ['I have been waiting for quite a while…', 'We are in a bit of a hurry'],
      ['Never mind, we found another one', 'Forget it, we will walk'],
    ],
    assistant: {
      where: 'Hello! I am the virtual assistant. Which address shall we pick you up at?',
      people: 'How many people are you?',
      handOver: 'Thank you. An operator will be with you in a moment.',
    },
  },
];

/** What an operator's words ask for or promise, in any of the languages; the first that fits. */
const MEANINGS: readonly (readonly [keyof Lines, RegExp])[] = [
  ['people', /quant(s|es)|cu[aá]nt[oa]s|how many/i],
  ['name', /\bnom\b|\bnombre\b|\bname\b/i],
  ['to', /on (voleu|aneu|vol|va)|ad[oó]nde|a d[oó]nde|destin|where to|going/i],
  ['from', /adre[cç]a|direcci[oó]n|address|\bon\b|d[oó]nde|where|recollim|recogemos/i],
  ['when', /\bhora\b|quan\b|cu[aá]ndo|when|what time/i],
  ['good', /\d+ ?min|cam[ií]\b|de camino|on (its|the) way|us recull|le recoge|will pick/i],
];

/** Somebody says goodbye: there is nothing more to answer. */
const GOODBYE =
  /^(de res|de nada|ad[eé]u|adi[oó]s|gr[aà]cies|gracias|you.?re welcome|bye|bona nit|buenas noches)/i;

/** What kind of line answers an operator's words; nothing when the conversation is over. */
export function meaningOf(words: string, hasToldWhere: boolean): keyof Lines | undefined {
  // Tested before the meanings and only at the start, hence the trim: words that open with thanks
  // end the talk even if a question follows, and clientReads then writes nothing.
  if (GOODBYE.test(words.trim())) return undefined;
  // The order of MEANINGS decides when several fit: "Where are you going?" matches both to and
  // from, and gives to because it stands first. When none fits, "D'acord" gives from while the
  // address is missing and fine afterwards.
  return MEANINGS.find(([, pattern]) => pattern.test(words))?.[0] ?? (hasToldWhere ? 'fine' : 'from');
}
