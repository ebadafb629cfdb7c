/*
 * Checks the chain's arithmetic and the exact flowchart text on small chains made by `hand`. The
 * chains pass through `withProvider` first, since the other functions take the last link for the
 * fleet that drove.
 */
import type { Colaboracion } from '../colaboracion.model';
import { buildChainFlowchart, shareOf, withProvider } from './chain';

/**
 * The index is the fleet's id; 0 stays unused because the code takes it for no fleet. The names
 * carry quotes, tags and Markdown signs to prove that they are escaped.
 */
const FLEETS = ['', 'Luna "Nord" <b>', 'Taxis `24h` *Sur*', 'Costa'];
const hand = (from: number, to: number, comision: number, comisionFlotante: number, tipo = 1) =>
  ({
    idreg: from,
    idPrestacion: 7,
    tipo,
    nivel: from,
    comision,
    comisionFlotante,
    idFlotaEmisora: from,
    flotaEmisora: { nombre: FLEETS[from] },
    idFlotaReceptora: to,
    flotaReceptora: { nombre: FLEETS[to] },
  }) as Colaboracion;
const draw = (chain: Colaboracion[], idFlota?: number) =>
  buildChainFlowchart(withProvider(chain), {
    idFlota,
    direction: 'LR',
    // Keeps the second part of a key, so `colaboraciones.deriva` reads `deriva`.
    translate: (key) => key.split('.')[1],
  });

it('draws who gave it to whom, and what each keeps', () => {
  // The driving fleet shows 1 - 0.05 - 0.1 = 85%, not the 0.05 left over from the last hand's
  // floating rate.
  const chart = draw([hand(1, 2, 0.05, 0.2), hand(2, 3, 0.1, 0.15, 2)], 3).split('\n');
  // An arrow takes its kind from the hand before it, so the second hand's `tipo` 2 dots the last
  // one.
  expect(chart).toEqual([
    'flowchart LR',
    'cliente(("`cliente`"))-->App(("App&nbsp;&nbsp;&nbsp;<br>0%"))',
    'style cliente fill:transparent !important',
    'style App fill:transparent !important',
    'cliente--&nbsp;referido&nbsp;-->flota0(("`Luna #34;Nord#34; #60;b#62;',
    '5%`"))',
    'style flota0 fill:transparent !important,stroke:#4285f4 !important,stroke-width:1px',
    'flota0--&nbsp;deriva&nbsp;-->flota1(("`Taxis #96;24h#96; #42;Sur#42;',
    '10%`"))',
    'style flota1 fill:transparent !important,stroke-width:1px',
    'flota1-.&nbsp;libera&nbsp;.->flota2("`Costa',
    '85%`")',
    'style flota2 stroke:#2dd36f !important,stroke-width:4px',
  ]);
  expect(draw([])).toBe('');
});

it('leads back to a fleet that had it before, with all that it keeps', () => {
  // Fleet 3 gives the vehicle on and gets it back, so only the 5% of fleet 2 is taken off and the
  // last arrow ends at the first node.
  const chart = draw([hand(3, 2, 0.05, 0.2), hand(2, 3, 0.05, 0.15)]);
  expect(chart).toContain('flota1--&nbsp;deriva&nbsp;-->flota0');
  expect(chart).toContain('Costa\n95%');
  expect(chart).not.toContain('flota2');
});

// Of 33.33 the givers get 0.83 and 0.42, each rounded, and the driver the remaining 32.08.
it.each([33.33, 0.01, 47.95, 120])('shares out %d euros to the cent', (importe) => {
  const chain = withProvider([hand(1, 2, 0.025, 0.05), hand(2, 3, 0.0125, 0.025)]);
  const parts = [1, 2, 3].map((idFlota) => shareOf(chain, idFlota, importe));
  const cents = parts.reduce((sum, { amount }) => sum + Math.round(100 * amount), 0);
  expect(cents).toBe(Math.round(importe * 100));
  expect(parts.map(({ isPrestadora }) => isPrestadora)).toEqual([false, false, true]);
  expect(shareOf(chain, undefined, importe)).toMatchObject({ isPrestadora: false, amount: 0 });
});

it('says of the driving fleet one rate, also where it had the vehicle before', () => {
  // In the second chain fleet 2 also gave the vehicle on at 0.1. That isn't deducted, so both
  // chains leave 30 - 1.5 = 28.5.
  const [once, again] = [[hand(1, 2, 0.05, 0.1)], [hand(2, 1, 0.1, 0.15), hand(1, 2, 0.05, 0.05)]].map(
    withProvider,
  );
  for (const chain of [once, again])
    expect(shareOf(chain, 2, 30)).toEqual({ isPrestadora: true, rate: 0.95, amount: 28.5 });
});
