import { COLABORACION_DERIVACION } from '@core/constants/fleets';
import { round } from '@core/util/number';
import type { Colaboracion } from '../colaboracion.model';

/** The way of a vehicle from the client through the hands of its fleets to the one that drove it. */
type Chain = readonly Colaboracion[];

/** Rates have four decimals. */
const rate = (value: number) => round(value, 4);

/** The chain with one more link: the fleet that drove, which has what was left to share out. */
export function withProvider(chain: Chain): Colaboracion[] {
  const last = chain.at(-1);
  if (!last) return [];
  const left = rate(last.comisionFlotante - last.comision);
  return [
    ...chain,
    {
      idreg: undefined,
      idPrestacion: last.idPrestacion,
      tipo: last.tipo,
      nivel: last.nivel + 1,
      idFlotaEmisora: last.idFlotaReceptora,
      flotaEmisora: last.flotaReceptora,
      idFlotaReceptora: null,
      flotaReceptora: null,
      comisionFlotante: left,
      comision: left,
    },
  ];
}

export interface Share {
  /** The fleet drove it. */
  isPrestadora: boolean;
  /** What the driving fleet has of the fare. */
  rate: number;
  /** What the fleet gets, in euros. */
  amount: number;
}

/** All that the other fleets don't keep is the driving one's, also where it had the vehicle before. */
function handsOf(chain: Chain): { others: Chain; left: number } {
  const provider = chain.at(-1)?.idFlotaEmisora;
  const others = chain.slice(0, -1).filter(({ idFlotaEmisora }) => idFlotaEmisora !== provider);
  return { others, left: rate(1 - others.reduce((total, { comision }) => total + comision, 0)) };
}

/** What a fleet gets of a fare. It adds up to the cent. */
export function shareOf(
  chain: Chain,
  idFlota: number | undefined,
  importe: number | null | undefined,
): Share {
  const fare = importe ?? 0;
  const { others, left } = handsOf(chain);
  const isPrestadora = !!idFlota && chain.at(-1)?.idFlotaEmisora === idFlota;
  const sum = (of: Chain) => round(of.reduce((total, { comision }) => total + round(fare * comision), 0));
  const own = others.filter(({ idFlotaEmisora }) => !!idFlota && idFlotaEmisora === idFlota);
  return { isPrestadora, rate: left, amount: isPrestadora ? round(fare - sum(others)) : sum(own) };
}

export interface ChartOptions {
  /** From whose side it is read. */
  idFlota?: number;
  /** Beside each other, or below. */
  direction: 'LR' | 'TB';
  translate: (key: string) => string;
}

interface Node {
  name: string;
  fleet: string;
  idFlota: number | null;
  comision: number;
  isProvider: boolean;
  /** It is drawn by an earlier one: the vehicle came back. */
  isRepeated: boolean;
}

const [BLUE, GREEN, RED] = ['#4285f4', '#2dd36f', '#eb445a'];

/** No sign of a name means anything to the renderer. */
const literal = (text: string) => text.replace(/[^\p{L}\p{N} ]/gu, (sign) => `#${sign.codePointAt(0)};`);
const percent = (value: number) => `${round(100 * value)}%`;

function nodesOf(chain: Chain): Node[] {
  const nodes: Node[] = [];
  for (const [index, { idFlotaEmisora, idFlotaReceptora, flotaEmisora, comision }] of chain.entries()) {
    const isProvider = !idFlotaReceptora && index === chain.length - 1;
    const node: Node = {
      name: `flota${index}`,
      fleet: flotaEmisora?.nombre ?? '',
      idFlota: idFlotaEmisora,
      comision: isProvider ? handsOf(chain).left : comision,
      isProvider,
      isRepeated: false,
    };
    const former =
      isProvider && nodes.find((one) => one.idFlota === idFlotaEmisora && one.comision >= 0 && !!one.idFlota);
    if (former) {
      Object.assign(former, { isProvider: true, comision: node.comision });
      Object.assign(node, { name: former.name, isRepeated: true });
    }
    nodes.push(node);
  }
  return nodes;
}

/** The chain as the text of a flowchart; nothing without a chain. */
export function buildChainFlowchart(chain: Chain, { idFlota, direction, translate }: ChartOptions): string {
  if (!chain.length) return '';
  const say = (key: string) => literal(translate(key));
  const nodes = nodesOf(chain);
  const arrow = (index: number) => {
    if (!index) return `--&nbsp;${say('cliente.referido')}&nbsp;-->`;
    return chain[index - 1].tipo === COLABORACION_DERIVACION
      ? `--&nbsp;${say('colaboraciones.deriva')}&nbsp;-->`
      : `-.&nbsp;${say('colaboraciones.libera')}&nbsp;.->`;
  };
  const lines = nodes.flatMap((node, index) => {
    const { name, fleet, comision, isProvider, isRepeated } = node;
    const from = index ? nodes[index - 1].name : 'cliente';
    const [open, close] = isProvider ? ['(', ')'] : ['((', '))'];
    const shape = isRepeated ? '' : `${open}"\`${literal(fleet)}\n${percent(comision)}\`"${close}`;
    const link = `${from}${arrow(index)}${name}${shape}`;
    return isRepeated ? [link] : [link, styleOf(node, index, !!idFlota && node.idFlota === idFlota)];
  });
  return [
    `flowchart ${direction}`,
    `cliente(("\`${say('empresas.cliente')}\`"))-->App(("App&nbsp;&nbsp;&nbsp;<br>0%"))`,
    'style cliente fill:transparent !important',
    'style App fill:transparent !important',
    ...lines,
  ].join('\n');
}

/** One's own fleet stands out; blue brought the client, green drove, and red pays for it. */
function styleOf({ name, isProvider, comision }: Node, index: number, isOwn: boolean): string {
  const color = !index ? BLUE : isProvider ? GREEN : comision < 0 ? RED : undefined;
  return [
    `style ${name} ${isOwn ? '' : 'fill:transparent !important,'}`,
    color ? `stroke:${color} !important,` : '',
    `stroke-width:${isOwn ? '4px' : '1px'}`,
  ].join('');
}
