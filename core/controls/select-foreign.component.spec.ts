/*
 * Tests the control for a related record inside a small host page that offers what the control
 * looks for: a form, a row and a service with a mocked picker. A click on the control's layer
 * emits selected, the host answers by calling pickFrom with its current options, and the tests
 * then look at the form, the row and the control's state. Options and mocked answers must be set
 * before the click, which uses them at once.
 */
import { Component, ViewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { provideCore, settle } from '@core/testing/core-testing';
import {
  PickAnswer,
  PickFromOptions,
  SelectForeignComponent,
  SelectForeignSelectedEvent,
} from './select-foreign.component';

/**
 * The field sits one group deep, so the control finds this page only by searching nested groups.
 * The bare onDeleteSetNull attribute counts as true and lets the field be emptied.
 */
@Component({
  imports: [ReactiveFormsModule, SelectForeignComponent],
  template: `
    <div [formGroup]="frm">
      <div formGroupName="datos">
        <app-select-foreign formControlName="idFlota" onDeleteSetNull (selected)="pick($event)" />
      </div>
    </div>
  `,
})
class Host {
  selector = 'app-host-detail';
  frm = new FormGroup({ datos: new FormGroup({ idFlota: new FormControl<unknown>(3) }) });
  row: Record<string, unknown> = { idFlota: 3, user: { idRole: 1 } };
  /**
   * Until a test gives it an answer, the mock returns undefined, which the control takes as
   * nothing picked.
   */
  service = { pickRow: vi.fn<(options: PickFromOptions) => Promise<PickAnswer>>() };
  /**
   * The fleet of the record itself, which the control passes to the picker; the key in the row and
   * in the form is a separate value of the same name.
   */
  idFlota?: number;
  options: PickFromOptions = { route: 'personas' };
  answer?: Promise<PickAnswer>;
  pick({ pickFrom }: SelectForeignSelectedEvent) {
    this.answer = pickFrom(this.options);
    // This handles the rejection on a side branch, so that a failing picker is not reported as
    // unhandled; the stored promise still rejects for the test that awaits it.
    this.answer.catch(() => undefined);
  }
  @ViewChild(SelectForeignComponent) control!: SelectForeignComponent;
}

describe('SelectForeignComponent', () => {
  let host: Host;
  let layer: HTMLElement;
  const picked = { idreg: 7, nombre: 'Vallès' };
  const click = async () => {
    layer.click();
    // The click runs its handlers synchronously, so the promise is already there. If it rejects,
    // the settling below is skipped and the error goes to the caller.
    const answer = await host.answer;
    for (let tick = 0; tick < 3; tick++) await settle();
    return answer;
  };

  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
    const fixture = TestBed.createComponent(Host);
    host = fixture.componentInstance;
    // The control searches this service's stack for its page; without the entry each pick would
    // end in the error for a missing host.
    TestBed.inject(ActiveComponentsService).add(host);
    fixture.detectChanges();
    layer = (fixture.nativeElement as HTMLElement).querySelector('.foreign-layer')!;
  });

  it('gives the key to the form and a copy of the row to the page', async () => {
    host.service.pickRow.mockResolvedValue(picked);
    // The caller gets the picker's own object, while the row gets a clone of it.
    expect(await click()).toBe(picked);
    expect(host.service.pickRow).toHaveBeenCalledWith(
      expect.objectContaining({ selected: 3, canCreate: false }),
    );
    expect(host.frm.value).toEqual({ datos: { idFlota: 7 } });
    expect(host.frm.controls.datos.controls.idFlota.touched).toBe(true);
    expect(host.row).toMatchObject({ idFlota: 7, flota: picked });
    expect(host.row['flota']).not.toBe(picked);
  });

  // Each row gives the host's fleet, the page's wishes and the expected start values. In the
  // second, 8 wins over the host's 3 because the page's values are spread last; in the third,
  // ofFleet keeps the 3 out.
  it.each([
    ["the record's fleet", 3, {}, { idFlota: 3 }],
    ['the fleet that the page names', 3, { initialize: { idFlota: 8 } }, { idFlota: 8 }],
    ['all fleets', 3, { ofFleet: false, initialize: { requisitos: {} } }, { requisitos: {} }],
    ['all fleets where the record has none', undefined, {}, {}],
  ])('offers what %s can give', async (_whose, idFlota, wishes, expected) => {
    host.idFlota = idFlota;
    host.options = { route: 'personas', ...wishes };
    await click();
    expect(host.service.pickRow.mock.lastCall![0].initialize).toEqual(expected);
  });

  it('follows a dotted key as far as the row goes', async () => {
    // The path leads to row.user, where idRole becomes 7. The key without its first two letters
    // gives role, the property for the copy.
    host.options = { foreignKey: 'user.idRole', pickValueFn: async () => [picked, { idreg: 8 }] };
    // Both rows come back to the caller, though only the first is taken into the form.
    expect(await click()).toHaveLength(2);
    expect(host.row['user']).toEqual({ idRole: 7, role: picked });
    // With no user to step into, the walk stays at the row itself, and key and copy land there.
    host.row = {};
    await click();
    expect(host.row).toEqual({ idRole: 7, role: picked });
  });

  // An empty array has no first element, so it ends like null and undefined: the key stays 3 and
  // the row gets no flota.
  it.each([[undefined], [null], [[]]])('changes nothing when the picker answers %j', async (answer) => {
    host.service.pickRow.mockResolvedValue(answer);
    await click();
    expect([host.frm.value.datos?.idFlota, host.row['flota']]).toEqual([3, undefined]);
    expect(host.control.interfacePresented).toBe(false);
  });

  it('passes a failing picker on and is free again', async () => {
    host.service.pickRow.mockRejectedValue(new Error('closed'));
    await expect(click()).rejects.toThrow('closed');
    expect(host.control.interfacePresented).toBe(false);
  });

  it('leaves the cursor to those who type elsewhere by then', async () => {
    const other = document.body.appendChild(document.createElement('input'));
    await click();
    // This comes before the control's delayed return, 300 ms after the answer. The control then
    // finds the cursor elsewhere and reports a blur instead of fetching it back.
    other.focus();
    await vi.waitFor(() => expect(host.control.isFocused).toBe(false));
    expect(document.activeElement).toBe(other);
    other.remove();
  });

  it('says so when no page holds its form', async () => {
    // The control is still bound to the form control of the old form when the click comes, so the
    // registered host no longer holds it.
    host.frm = new FormGroup({ datos: new FormGroup({ idFlota: new FormControl<unknown>(3) }) });
    await expect(click()).rejects.toThrow(
      /No s'ha trobat el component 'AbstractDetailComponent'.*\(idFlota\)/,
    );
  });

  it.each(['the Delete key', 'its cross'])('is emptied by %s, which is a change', async (way) => {
    await settle();
    const cross = layer.closest('app-select-foreign')!.querySelector<HTMLElement>('.control-clear')!;
    if (way === 'its cross') cross.click();
    else layer.dispatchEvent(new KeyboardEvent('keyup', { key: 'Delete' }));
    // The dirty flag shows that emptying goes through as a change by the user, not as a value
    // written by the model.
    expect([host.frm.value, host.frm.dirty]).toEqual([{ datos: { idFlota: null } }, true]);
    expect(host.row['idFlota']).toBe(3);
  });
});
