/*
 * Pins how a driver's state code is derived, how trips are matched with what driver and vehicle
 * offer, what a live device message changes, and which search clauses come out. The cases work on
 * plain partial objects cast to `Conductor`, so no Angular injector is involved. `applyTracking`
 * alters the row it is given, which is why the device cases build their own row and then inspect
 * it.
 */
import { meetsTrip, unmetBy } from './conductor-needs';
import { type Conductor, estadoCode, refreshDerived } from './conductor.model';
import { applyTracking } from './conductores.service';
import { conductoresClauses } from './search/conductores-clauses';

/**
 * With this device connected, `luzEncendida` decides: at `disponible: 1`, lit gives AA and unlit
 * gives CA.
 */
const device = { vehiculo: { countDispositivos: 1 }, dispositivoConectado: 1 };

it.each([
  [{ fueraServicio: 1, disponible: 1 }, 'DA'],
  [{ disponible: 1 }, 'AA'],
  [{ disponible: 1, ...device, luzEncendida: 1 }, 'AA'],
  [{ disponible: 1, ...device, luzEncendida: 0 }, 'CA'],
  [{ disponible: 2, fueraTurno: 1 }, 'BB'],
  [{ disponible: 3 }, 'CA'],
  [{ disponible: 0, fueraTurno: 1 }, 'CB'],
])('the state of %j is %s', (row, code) => {
  expect(estadoCode(row as unknown as Conductor)).toBe(code);
});

describe('a trip', () => {
  const driver = {
    atributosConductor: { ingles: true },
    requisitosCliente: { factura: false },
    vehiculo: { requisitosCliente: { factura: true }, atributosVehiculo: { plazas: 7 } },
  } as unknown as Conductor;

  // Seven seats serve a trip for 5 but not one for 8. `factura` is false at the driver and true at
  // the vehicle, and one of the two is enough. A requirement set to false asks for nothing.
  it.each([
    [{}, true],
    [{ Cliente: { factura: true } }, true],
    [{ Cliente: { factura: true, datafono: true } }, false],
    [{ Vehiculo: { plazas: 5 } }, true],
    [{ Vehiculo: { plazas: 8 } }, false],
    [{ Conductor: { ingles: true, aleman: false } }, true],
  ])('that asks for %j gets this driver: %s', (requisitos, meets) => {
    expect(meetsTrip(driver, requisitos)).toBe(meets);
  });

  it('names what nobody has of all that it asks for', () => {
    const asked = { Cliente: { factura: true, tarifas: true }, Vehiculo: { plazas: 8, bici: false } };
    const bigger = { ...driver, vehiculo: { atributosVehiculo: { plazas: 8 } } } as unknown as Conductor;
    expect(unmetBy([driver], asked)).toEqual({ Cliente: { tarifas: true }, Vehiculo: { plazas: 8 } });
    // Different drivers may cover different needs: `driver` brings `factura`, `bigger` the 8
    // seats. A group that is fully covered stays as an empty object.
    expect(unmetBy([driver, bigger], asked)).toEqual({ Cliente: { tarifas: true }, Vehiculo: {} });
  });

  it('with a vehicle to ask for gets nobody without one', () => {
    const walker = { ...driver, vehiculo: null };
    expect(meetsTrip(walker, { Vehiculo: { plazas: 4 } })).toBe(false);
  });
});

describe('what a device tells', () => {
  const taken = { dispositivoConectado: true, luzEncendida: false };

  it('changes what it speaks of, and its lights outlive a missing position', () => {
    const row = {
      trackingCurrent: { lat: 1, lng: 2 },
      missingCoords: 1,
      disponible: 1,
    } as unknown as Conductor;
    // Without a `location` the known position is kept and the device's values are merged into it.
    applyTracking(row, { idProveedor: 1, dispositivo: taken });
    expect(row.trackingCurrent).toEqual({ lat: 1, lng: 2, ...taken });
    expect([row.missingCoords, row.disponible]).toEqual([false, 1]);
  });

  it('a taxi that is taken stays so with its first position', () => {
    const row = { disponible: 1, vehiculo: { countDispositivos: 1 }, ...taken } as unknown as Conductor;
    applyTracking(row, { idProveedor: 1, occurredAt: 'now', location: { lat: 1, lng: 2 } });
    expect(row.trackingCurrent).toEqual({ lat: 1, lng: 2, ...taken, occurredAt: 'now' });
    // Deriving twice shows that the first result doesn't disturb the second.
    expect([refreshDerived(row).estado, refreshDerived(row).estado]).toEqual(['CA', 'CA']);
  });
});

it('what clients need is searched at driver and vehicle', () => {
  expect(
    conductoresClauses({ requisitosCliente: { factura: true }, atributosVehiculo: { plazas: 7 } }),
  ).toEqual({
    AND: [
      ['vehiculo.atributosVehiculo.plazas', '=', 7],
      {
        OR: [
          ['requisitosCliente.factura', '=', true],
          ['vehiculo.requisitosCliente.factura', '=', true],
        ],
      },
    ],
  });
});
