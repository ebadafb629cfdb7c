/*
 * Checks which fleet goToTarifas puts in the address, by the user's role and the fleets that the
 * company's links name. Each case builds a page with just what the action reads, runs it and looks
 * at the call of navigate.
 */
import { FlotasService } from '@app/flotas/flotas.service';
import { clienteActions } from './cliente-actions';
import type { EmpresaClienteDetailPage } from './empresa-cliente-detail.page';

describe('the tariffs of a client company', () => {
  // Differs from every other fleet in the table, so an expected 4 can only come from the
  // selection.
  const CHOSEN = 4;
  it.each<[string, number[], number, string]>([
    ['isSuper', [2, 2], 2, 'its fleet’s'],
    ['isCallCenter', [2], 2, 'its fleet’s'],
    ['isSuper', [1, 2], CHOSEN, 'those of one of its fleets'],
    ['isCallCenter', [], CHOSEN, 'those of any fleet'],
    ['isAdmin', [2], 1, 'one’s own'],
  ])(
    'are, for whoever %s and where its people came to fleets %j, those of %i: %s',
    async (role, fleets, idFlota) => {
      const selectFlota = vi.fn().mockResolvedValue({ idreg: CHOSEN });
      const navigate = vi.fn();
      // Every id gets a link of its own, so [2, 2] means two links to one fleet, which must count
      // once.
      const clientes = fleets.map((id, idreg) => ({
        idreg,
        referido: { referidosFlotas: [{ idFlota: id }] },
      }));
      await clienteActions({
        row: { idreg: 70, clientes },
        user: { [role]: true, idFlota: 1 },
        navigate,
        injector: { get: (token: unknown) => token === FlotasService && { selectFlota } },
      } as unknown as EmpresaClienteDetailPage)['goToTarifas']();
      expect(navigate).toHaveBeenCalledWith(['/precios-tarifas'], {
        queryParams: { idFlota, idEmpresa: 70 },
      });
      // The default fleet is no choice.
      for (const [options] of selectFlota.mock.calls)
        expect(options).toMatchObject({ ignorePredeterminada: true });
    },
  );
});
