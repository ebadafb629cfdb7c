/*
 * Pins what expression texts evaluate to against a small host and a few args, and at which stage a
 * bad text is refused. Conditions go through `parseCondition`, which reads a narrower language and
 * answers undefined where `evalExpr` throws.
 */
import { parseCondition } from './condition';
import { evalCode, evalExpr } from './expression';

class Host {
  tipo = 1;
  nombre = 'Ana';
  cliente: { user: { nombre: string } } | null = null;
  pedidos = [{ total: 10 }, { total: 20 }];
  /**
   * Lives on the prototype, so a bare `puede` is not among the scope's own members; texts call it
   * as `this.puede`, and it needs the receiver to read `tipo`.
   */
  puede(permission: string) {
    return permission === 'ver' && this.tipo === 1;
  }
}

describe('evalExpr', () => {
  const args = { tipo: 9, propios: true, texto: '5' };

  // The host's `tipo` of 1 hides the 9 in args, so `pedidos[tipo].total` reads the second order
  // and compares 20 with 5. A null `cliente` makes the whole rest of a `?.` chain skip.
  it.each<[string, unknown]>([
    ['', ''],
    ['1 + 2 * 3 - 4 / 2', 5],
    ['(1 + 2) * -3 % 4', -1],
    [`'a' + 1 + "\\"b\\u00f1\\n"`, 'a1"bñ\n'],
    ['tipo', 1],
    ['texto == 5 && texto !== 5 && null == cliente', true],
    ["'' == 0", false],
    ['propios ? tipo === 1 ? "uno" : "otro" : null', 'uno'],
    ['0 || "" || "x" && 0 ?? 7', 0],
    ['cliente ?? "nadie"', 'nadie'],
    ['cliente?.user.nombre', undefined],
    ['pedidos[tipo].total >= .5e1', true],
    ['pedidos["length"]', 2],
    ['[tipo, {a: nombre, "b c": [null,]}]', [1, { a: 'Ana', 'b c': [null] }]],
    ['this.puede("ver") && !this.puede("borrar")', true],
    ['NumberRound(1.005) + round(1.005)', 2.01],
    ['capitalize(toLower("ÉCOLE"))', 'École'],
    ['filterProperties', undefined],
    ['es===undefined?.5:1', 1],
  ])('%s', (text, value) => {
    expect(evalExpr(text, { host: new Host(), args: { ...args, es: 0 } })).toEqual(value);
  });

  // 'Evaluando' marks a text refused while it is parsed or compiled, 'Ejecutando' one refused
  // while it runs. A written `.constructor` fails early; `"con" + "structor"` is a name only once
  // computed, so it fails late.
  it.each([
    ['tipo = 2', 'Evaluando'],
    ['tipo; nombre', 'Evaluando'],
    ['() => 1', 'Evaluando'],
    ['new Date()', 'Evaluando'],
    ['"abierto', 'Evaluando'],
    ['(tipo', 'Evaluando'],
    ['window', 'Ejecutando'],
    ['cliente.user', 'Ejecutando'],
    ['nombre.toUpperCase()', 'Ejecutando'],
    ['otra()', 'Ejecutando'],
    ['this.hasOwnProperty("tipo")', 'Ejecutando'],
    ['nombre.constructor', 'Evaluando'],
    ['this.puede.constructor("return 1")()', 'Evaluando'],
    ['nombre["con" + "structor"]', 'Ejecutando'],
    ['nombre[["__proto__"]]', 'Ejecutando'],
    ['{"__proto__": 1}', 'Evaluando'],
  ])('refuses %s', (text, stage) => {
    const otra = () => 1;
    expect(() => evalExpr(text, { host: new Host(), args: { otra } })).toThrow(
      `${stage} el código '${text}'\n`,
    );
  });

  it('reads a scope and its receiver apart', () => {
    expect(evalCode('x + this.x', { x: 1 }, { x: 2 })).toBe(3);
    expect(evalCode('')).toBeUndefined();
  });
});

describe('parseCondition', () => {
  const values = { callCenter: true, isMac: false, inputFocus: true };

  it.each([
    ['callCenter', true],
    ['callCenter && !inputFocus', false],
    ['isMac || callCenter && inputFocus', true],
    ['!(isMac || callCenter)', false],
  ])('%s is %s', (text, answer) => expect(parseCondition(text)?.holds(values)).toBe(answer));

  it('names what it depends on', () => {
    // A name is listed once, where it first appears: the second `b` adds nothing.
    expect(parseCondition('b && !(a || b)')?.names).toEqual(['b', 'a']);
  });

  it.each(['(callCenter', 'callCenter &&', 'callCenter isMac', 'callCenter & isMac', 'isMac === true', ''])(
    'refuses "%s"',
    (text) => expect(parseCondition(text)).toBeUndefined(),
  );
});
