/**
 * Builds the conditions as ready HTML strings while the module loads, one for each language id: 1
 * Spanish, 2 Catalan, 3 English. The helper turns a title into an `h2` and each heading and text
 * pair into an `h3` and a `p`, in list order and with nothing between them, so `page('T', [['a',
 * 'b']])` gives `<h2>T</h2><h3>a</h3><p>b</p>`. Texts go in as they stand, so a `<` or `&` in them
 * counts as markup. Another id reads as undefined, although the type promises a string.
 */
const page = (title: string, sections: readonly (readonly [string, string])[]) =>
  `<h2>${title}</h2>${sections.map(([heading, text]) => `<h3>${heading}</h3><p>${text}</p>`).join('')}`;

/** The conditions by language id. */
export const LEGAL: Readonly<Record<number, string>> = {
  1: page('Condiciones generales', [
    [
      '1. Objeto',
      'Estas condiciones regulan el uso de la plataforma para reservar y prestar servicios de taxi.',
    ],
    [
      '2. Datos personales',
      'Sus datos se usan para prestar el servicio y no se ceden a terceros sin su permiso.',
    ],
    [
      '3. Cancelaciones',
      'Un servicio cancelado fuera de plazo puede tener un coste, que se muestra antes de confirmar.',
    ],
    ['4. Contacto', 'Puede escribirnos desde el formulario de contacto de la aplicación.'],
  ]),
  2: page('Condicions generals', [
    [
      '1. Objecte',
      "Aquestes condicions regulen l'ús de la plataforma per reservar i prestar serveis de taxi.",
    ],
    [
      '2. Dades personals',
      'Les vostres dades es fan servir per prestar el servei i no se cedeixen sense el vostre permís.',
    ],
    [
      '3. Cancel·lacions',
      'Un servei cancel·lat fora de termini pot tenir un cost, que es mostra abans de confirmar.',
    ],
    ['4. Contacte', "Ens podeu escriure des del formulari de contacte de l'aplicació."],
  ]),
  3: page('General conditions', [
    ['1. Purpose', 'These conditions govern the use of the platform to book and provide taxi services.'],
    [
      '2. Personal data',
      'Your data serves to provide the service and is not shared without your permission.',
    ],
    ['3. Cancellations', 'A late cancellation may have a cost, which is shown before you confirm.'],
    ['4. Contact', 'You can write to us with the contact form of the application.'],
  ]),
};
