/*
 * Fills the sandbox with a year of invoices. bill and owe collect the lines of trips on invoices
 * that stay open; finish then adds the monthly and quarterly ones and the drafts, and writes them
 * all. Until then every invoice waits in done as values and lines, because numbers are given in
 * order of date. finish therefore comes last and once: a second call would write everything again.
 */
import type { Row, Seed, Values } from '../engine/entity.ts';
import { ownsItsFleet } from '../entities/empresas.ts';
import { cents, lineOf, numberOf, prefixOf, totalsOf } from './numbers.ts';

const PLATFORM = 1;
const [CLIENT, SELF_EMPLOYED] = [1, 3];
const [DRAFT, ISSUED, PAID, UNPAID] = [1, 2, 3, 4];
const [TRANSFER, DIRECT_DEBIT] = [2, 3];
const MONTHLY = 3;
const [STAFF, ADMINISTRATOR] = [1, 4];
const [SERVICES, GENERAL] = [0.1, 0.21];
const MONTHS = [
  'enero',
  'febrero',
  'marzo',
  'abril',
  'mayo',
  'junio',
  'julio',
  'agosto',
  'septiembre',
].concat('octubre', 'noviembre', 'diciembre');

/** A year of invoices between platform, suppliers and clients; each adds up, and each series has all its numbers. */
export class SampleInvoices {
  /**
   * Clients are keyed by their number and pairs of fleets by a text such as "2 5", so the two
   * can't clash. The same objects stand in done, so lines pushed later reach it.
   */
  private readonly open = new Map<number | string, { values: Values; lines: Values[] }>();
  private readonly done: { values: Values; lines: Values[] }[] = [];

  constructor(private readonly seed: Seed) {}

  /** Puts a vehicle on the month's invoice of a company that pays later; answers the key of its line. */
  bill(company: Row, idEmpresaEmisora: number, vehicle: Row, fecha: string): number {
    const invoice = this.open.get(company.idreg) ?? this.begin(company, idEmpresaEmisora);
    // The fare has its VAT inside and lineOf takes it out: 24 at 10 % gives 21.82 and 2.18. The
    // line is added now since the caller gets its key; its invoice and numLinea follow in store.
    const line = this.seed.add('detallesFactura', {
      ...lineOf(Number(vehicle['importe']), SERVICES, { fecha, idPrestacion: vehicle.idreg }),
      concepto: `Servicio taxímetro. ${company['razonSocial']}`,
    });
    invoice.lines.push(line);
    return line.idreg;
  }

  private begin(company: Row, idEmpresaEmisora: number) {
    const invoice = {
      values: {
        tipo: 2,
        estado: ISSUED,
        periodo: MONTHLY,
        detallesIncluyenIva: 1,
        idCreador: ADMINISTRATOR,
        idEmpresaReceptora: company.idreg,
        idEmpresaEmisora,
        ...this.payment(company),
        ...this.dates(-7, 30),
      },
      lines: [] as Values[],
    };
    this.open.set(company.idreg, invoice);
    this.done.push(invoice);
    return invoice;
  }

  /** Puts what one fleet owes another on the month's invoice between them; answers the key of its line. */
  owe({ idEmpresaEmisora, idEmpresaReceptora, idPrestacion, total }: Values, fecha: string): number {
    const between = `${String(idEmpresaEmisora)} ${String(idEmpresaReceptora)}`;
    const invoice = this.open.get(between) ?? {
      values: {
        tipo: 3,
        estado: ISSUED,
        idCreador: ADMINISTRATOR,
        idPayment: TRANSFER,
        idEmpresaEmisora,
        idEmpresaReceptora,
        ...this.dates(-7, 30),
      },
      lines: [] as Values[],
    };
    if (!this.open.has(between)) {
      this.open.set(between, invoice);
      this.done.push(invoice);
    }
    // The total is taken as a price without VAT: 10 becomes 12.10 at 21 %.
    const line = this.seed.add('detallesFactura', {
      ...this.byHand('Comisión por servicio derivado', 1, Number(total)),
      fecha,
      idPrestacion,
    });
    invoice.lines.push(line);
    return line.idreg;
  }

  /** Everything else that is billed in a year, and the numbers of all. */
  finish(): void {
    const companies = this.seed.rows('empresas');
    // A month here is a step of 30 days back, 12 being the oldest. Commissions fall on 1, 4, 7 and
    // 10.
    for (let month = 12; month >= 1; month--) {
      for (const company of companies) {
        if (company['tipo'] === CLIENT && company['pagoDemorado']) this.monthOf(company, month);
        if (ownsItsFleet(company) && company.idreg !== PLATFORM) this.fees(company, month);
        if (company['tipo'] === SELF_EMPLOYED && month === 1) this.work(company);
        if (company['comisionVariable'] && month % 3 === 1) this.commission(company, month);
      }
    }
    this.drafts(companies);
    this.store();
  }

  private monthOf(company: Row, month: number): void {
    const { random } = this.seed;
    const total = cents(random.int(40, 900) + random.int(0, 99) / 100);
    // Invoices more than two steps old are paid in 95 of 100 cases. The rest are past their 30
    // days, so store turns them from issued to unpaid.
    const estado = month > 2 ? (random.chance(0.95) ? PAID : ISSUED) : random.pick([ISSUED, PAID]);
    this.done.push({
      values: {
        tipo: 2,
        estado,
        periodo: MONTHLY,
        detallesIncluyenIva: 1,
        idCreador: ADMINISTRATOR,
        idEmpresaReceptora: company.idreg,
        idEmpresaEmisora: company['idFlota'],
        ...this.payment(company),
        ...this.dates(-30 * month, 30),
      },
      lines: [lineOf(total, SERVICES, { concepto: `Servicios de taxi de ${this.monthName(month)}` })],
    });
  }

  /** What the platform asks of its suppliers, with VAT outside. */
  private fees(company: Row, month: number): void {
    // With 10 vehicles the lines are 89 and 45, a base of 134; as the type is 3, totalsOf adds
    // 28.14 of VAT for 162.14.
    const cantidad = this.seed.random.int(8, 30);
    const lines = [
      this.byHand(`Cuota de la plataforma, ${this.monthName(month)}`, 1, 89),
      this.byHand('Vehículos conectados', cantidad, 4.5),
    ];
    // The newest one, issued 30 days ago and due after 15, ends up unpaid in store.
    this.done.push({
      values: {
        tipo: 3,
        estado: month > 1 ? PAID : ISSUED,
        idCreador: STAFF,
        idPayment: DIRECT_DEBIT,
        idEmpresaReceptora: company.idreg,
        idEmpresaEmisora: PLATFORM,
        ...this.dates(-30 * month, 15),
        cuentaBancariaReceptora: company['cuentaBancaria'],
      },
      lines,
    });
  }

  /** What the self-employed ask of the platform. */
  private work(company: Row): void {
    const lines = [this.byHand('Servicios prestados a la plataforma', 1, this.seed.random.int(80, 600))];
    this.done.push({
      values: {
        tipo: 4,
        estado: this.seed.random.pick([DRAFT, ISSUED]),
        idCreador: STAFF,
        idPayment: TRANSFER,
        idEmpresaReceptora: PLATFORM,
        idEmpresaEmisora: company.idreg,
        ...this.dates(-20, 30),
        cuentaBancariaEmisora: company['cuentaBancaria'],
      },
      lines,
    });
  }

  /** What clients get for the trips that they bring. */
  private commission(company: Row, month: number): void {
    const lines = [this.byHand(`Comisiones de ${this.monthName(month)}`, 1, this.seed.random.int(15, 120))];
    this.done.push({
      values: {
        tipo: 7,
        estado: month > 1 ? PAID : ISSUED,
        idPayment: TRANSFER,
        idEmpresaReceptora: company['idFlota'],
        idEmpresaEmisora: company.idreg,
        ...this.dates(-30 * month, 15),
        cuentaBancariaEmisora: company['cuentaBancaria'],
      },
      lines,
    });
  }

  /** Some are still being written, one of them to be filled with trips. */
  private drafts(companies: readonly Row[]): void {
    const clients = companies.filter((one) => one['tipo'] === CLIENT && one['entidad'] === 2).slice(0, 8);
    for (const [index, company] of clients.entries()) {
      // Of up to eight clients the first and the fifth get type 5, whose VAT totalsOf works out by
      // rate; the others get type 2, whose line totals are added up.
      const isOpen = index % 4 === 0;
      this.done.push({
        values: {
          tipo: isOpen ? 5 : 2,
          estado: DRAFT,
          idCreador: ADMINISTRATOR,
          idPayment: 1,
          idEmpresaReceptora: company.idreg,
          idEmpresaEmisora: company['idFlota'],
          ...this.dates(-1, 0),
          detallesIncluyenIva: 0,
        },
        lines: [
          this.byHand('Carteles de bienvenida en recepción', 4, 12.5),
          this.byHand('Vehículo a disposición', this.seed.isDense ? 1 : 1 + ((3 * index) % 5), 100, SERVICES),
        ],
      });
    }
  }

  /**
   * The reverse of lineOf: VAT goes on top of the price. 4 at 12.50 are 50, and 60.50 with 10.50
   * of VAT. The total is the sum of the two rounded parts, so they agree to the cent.
   */
  private byHand(concepto: string, cantidad: number, price: number, tipoIva = GENERAL): Values {
    const baseImponible = cents(cantidad * price);
    const importeIva = cents(baseImponible * tipoIva);
    const total = cents(baseImponible + importeIva);
    return {
      concepto,
      cantidad,
      importeUnitario: price,
      baseImponible,
      importeIva,
      tipoIva,
      total,
      tasas: 0,
    };
  }

  private payment(company: Row): Values {
    const idPayment = Number(company['idPagoDemorado']) || TRANSFER;
    return { idPayment, cuentaBancariaReceptora: company['cuentaBancaria'] };
  }
  private dates(day: number, days: number): Values {
    const { at } = this.seed;
    return { emision: at(day).slice(0, 10), vencimiento: at(day + days).slice(0, 10) };
  }
  private monthName(month: number): string {
    // Goes back the same 30-day steps as the dates of the monthly invoices, so the text names
    // their month of issue: "03" gives index 2, marzo.
    return MONTHS[Number(this.seed.at(-30 * month).slice(5, 7)) - 1];
  }

  private store(): void {
    // Taken off the seed and called bare, so these methods have to work without their object.
    const { add, at, rows } = this.seed;
    const today = at(0).slice(0, 10);
    const companies = new Map(rows('empresas').map((row) => [row.idreg, row]));
    const counts = new Map<string, number>();
    const next = (prefix: string) => {
      counts.set(prefix, (counts.get(prefix) ?? 0) + 1);
      return numberOf(prefix, counts.get(prefix)!);
    };
    // Dates written as year, month and day sort rightly as text. Invoices of one day keep the
    // order in which they were made.
    const byDay = ({ values: a }: { values: Values }, { values: b }: { values: Values }) =>
      String(a['emision']).localeCompare(String(b['emision']));
    for (const { values, lines } of this.done.sort(byDay)) {
      const { emision, idEmpresaEmisora, tipo } = values;
      // Only issued ones can become overdue, and not on the due day itself: issued 30 days ago
      // with 30 days to pay is due today and stays issued.
      const isOverdue = values['estado'] === ISSUED && String(values['vencimiento']) < today;
      const estado = isOverdue ? UNPAID : values['estado'];
      const totals = totalsOf(lines, Number(tipo) < 3);
      // Comes after the sort, so each series rises with its dates. The prefix holds year and
      // issuer, so a new year starts again at 00001.
      const numero = next(prefixOf(companies.get(Number(idEmpresaEmisora)), emision));
      const idFactura = add('facturas', {
        ...values,
        ...totals,
        estado,
        numero,
        created: `${String(emision)} 10:00:00`,
        interno: tipo === 4 ? next(`${String(emision).slice(0, 4)}-R`) : null,
        pagado: estado === PAID ? totals['importeTotal'] : 0,
      }).idreg;
      // A line's own fecha wins over the date of issue, while invoice and position are set last
      // and win over the line. Lines from bill and owe pass through add a second time here, with
      // the key they already have.
      for (const [index, line] of lines.entries())
        add('detallesFactura', {
          fecha: `${String(emision)} 10:00:00`,
          ...line,
          idFactura,
          numLinea: index + 1,
        });
    }
  }
}
