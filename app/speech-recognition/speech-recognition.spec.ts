/*
 * Checks the choice of a command from several heard phrases: only whole phrases count, and the
 * order of the commands decides.
 */
import { describe, expect, it } from 'vitest';
import { commandOf } from './speech-recognition.model';

describe('spoken commands', () => {
  // The capitals in the second are deliberate: only what was heard is put in lower case, so that
  // wording can never match.
  const commands = [
    { description: 'trips', wordPhraseControl: ['ver servicios'], action: '/servicios' },
    { description: 'never', wordPhraseControl: ['Ver Mapa'], action: '/mapa' },
    { description: 'late', wordPhraseControl: ['ver servicios', 'avisos'], action: '/avisos' },
  ];

  it('are found by any of the phrases heard, the first one first', () => {
    // The near miss is passed over. Both trips and late have the second phrase, and trips is
    // listed first.
    expect(commandOf(commands, ['ver servicio', 'Ver servicios'])?.description).toBe('trips');
    expect(commandOf(commands, ['AVISOS'])?.description).toBe('late');
    expect(commandOf(commands, ['ver mapa'])).toBeUndefined();
    expect(commandOf(undefined, ['avisos'])).toBeUndefined();
  });
});
