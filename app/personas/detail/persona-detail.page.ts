/*
 * Adds and edits a passenger, with two helpers beside the form. `PhoneCheck` looks for another
 * passenger of the same client with the typed number and reports to `phoneChecked`; as long as the
 * number is taken, the form is invalid and `saveRow` refuses. `AtributosForm` holds the extra
 * attributes, whose definitions depend on the fleet and have to be resolved before their values
 * are filled in. Where the page was opened to pick a passenger, the owner of a taken number can be
 * the answer.
 */
import { Component, inject } from '@angular/core';
import type { Flota } from '@app/flotas/flota.model';
import { FlotasService } from '@app/flotas/flotas.service';
import { MiPerfilService } from '@app/mi-perfil/mi-perfil.service';
import { AtributosService } from '@app/atributos/atributos.service';
import { AtributosForm } from '@app/atributos/shared/atributos-form';
import { TextRowComponent } from '@core/controls/text-row.component';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { withAccessoryBar } from '@core/plugins/keyboard.plugin';
import { normalizePhoneNumber } from '@core/util/phone';
import { goOnWith } from '@core/util/told';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ATRIBUTOS_PERSONA, type Persona } from '../persona.model';
import { personasSchema } from '../personas.schema';
import { PhoneCheck } from '../phone-check';

/** A passenger. Among those of one client, a phone number belongs to one of them. */
@Component({
  selector: 'app-persona-detail',
  imports: [...RecordParts, ErrorMessageComponent, IonIcon, TextRowComponent, TranslatePipe],
  templateUrl: './persona-detail.page.html',
})
export class PersonaDetailPage extends AbstractDetailComponent<Persona> {
  override readonly service = inject(MiPerfilService);
  override readonly schema = personasSchema;
  private readonly flotas = inject(FlotasService);
  readonly atributos = new AtributosForm(inject(AtributosService), ATRIBUTOS_PERSONA);
  /**
   * Both functions read `this.row` when they are called, since there is no row yet when this field
   * is made. The row's own `idreg` goes along with the search.
   */
  readonly phone = new PhoneCheck<Persona>(
    (telefono) => this.service.findPasajeroCliente(this.row.idCliente ?? null, telefono, this.row.idreg),
    (owner) => void this.phoneChecked(owner),
  );

  constructor() {
    super();
    withAccessoryBar();
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // The answer arrives after the value was validated, so this validator is run again from
    // `phoneChecked`. `phoneError` looks for the key `repetido`.
    this.frm.controls['telefono'].addValidators(() => (this.phone.isTaken ? { repetido: true } : null));
    this.atributos.keep(this, async () => {
      // Before the record is loaded there is no fleet to go by; `mapping` resolves the definitions
      // the first time.
      if (this.loaded) await this.resolveAtributosDefinitions(this.row);
    });
  }

  override ngOnDestroy(): void {
    // The check is ended before the rest of the page is torn down.
    this.phone.stop();
    super.ngOnDestroy();
  }

  // Loading

  override adding(row: Persona): Persona {
    const { idFlota = null } = this;
    // Query parameters are text: a missing `idCliente` becomes NaN and then null, and `usaTarifas`
    // is compared with the word "true". Without it the passenger pays.
    const { idCliente, telefono, usaTarifas } = this.route.snapshot.queryParams;
    // Looked up for its name alone; a fleet that isn't found adds nothing to the row.
    const flota = this.flotas.allFlotas.find(({ idreg }) => idreg === idFlota);
    // A number that was handed over may be somebody's as well as a typed one.
    this.phone.typed(telefono);
    return {
      ...row,
      idCliente: Number(idCliente) || null,
      idFlota,
      telefono: telefono ?? row.telefono,
      // Clients with tariffs of their own pay for their passengers.
      cargoPasajero: usaTarifas !== 'true',
      ...(flota && { flota: { nombre: flota.nombre } }),
    };
  }

  override async mapping(row: Persona): Promise<Persona> {
    // The definitions are already being fetched when `complete` gets their promise, and the row is
    // handed on once both are done.
    await this.atributos.complete(row, this.resolveAtributosDefinitions(row), this);
    return row;
  }

  private resolveAtributosDefinitions({ idFlota, flota }: Persona): Promise<void> {
    // A row without a fleet gives `undefined`, not 0. Attributes that came along with the fleet
    // are passed on with it.
    return this.atributos.resolve(Number(idFlota) || undefined, flota?.flotasAtributos);
  }

  get hasAtributos(): boolean {
    return this.atributos.bloques.some((bloque) => this.atributos.of(bloque).length);
  }

  // The fleet, of those who travel for no client

  get showsFlota(): boolean {
    // A passenger of a client shows no fleet, whoever is looking; without a client, only a super
    // user or the call center sees it.
    const { isCallCenter, isSuper } = this.service.user;
    return this.loaded && !this.row.idCliente && (isSuper || isCallCenter);
  }

  /** Another fleet uses other attributes. */
  async flotaPicked(picked: Promise<unknown>): Promise<void> {
    const flota = (await picked) as Flota | undefined;
    // Nothing was picked, so the attributes stay as they are.
    if (!flota) return;
    // Has to end before `refill`, which needs the definitions of the new fleet.
    await this.atributos.resolve(Number(flota.idreg), undefined, true);
    this.atributos.refill(this.row, this.frm);
  }

  // The phone number

  /** Translation key of what is wrong with the number. */
  get phoneError(): string | undefined {
    // A number that is both taken and malformed is reported as taken.
    if (this.hasError('telefono', 'repetido')) return 'pasajeros.telefonoRepetido';
    return this.hasError('telefono', 'pattern') ? 'generic.telefono_invalid' : undefined;
  }

  private async phoneChecked(owner?: Persona | null): Promise<void> {
    // Runs without an owner too, so that the error goes away once the number is free.
    this.frm.controls['telefono'].updateValueAndValidity();
    // The search may answer after the page has been left; no alert should open then.
    if (!owner || this.destroyed) return;
    // Renamed to fit the option of `showAlert`. In pick mode the alert asks whether to take the
    // passenger who was found; otherwise it only informs.
    const { isPickRowMode: YesNo } = this;
    const { nombre, apellidos, email } = owner;
    const found = { nombre, apellidos, email: email ?? '' };
    const message = [
      this.translate.instant('pasajeros.yaExistePasajeroConMismoTelefono', found),
      ...(YesNo ? [this.translate.instant('pasajeros.deseaSeleccionarlo')] : []),
    ].join('<br>');
    const isWanted = await this.showAlert({ header: 'pasajeros.telefonoRepetido', message, YesNo });
    // Whoever asked for a passenger needs what the passenger needs, too.
    if (YesNo && isWanted)
      await this.answerWith(await this.resolveRow({ idreg: Number(owner.idreg) }).catch(goOnWith(owner)));
  }

  // Saving

  override async saveRow(
    row?: Persona | null,
    options?: SaveRowOptions,
  ): Promise<Persona | number | undefined> {
    // Saving right after typing would otherwise go by the answer for the previous number.
    await this.phone.settled();
    // Who has the number has been told.
    return this.phone.isTaken ? undefined : super.saveRow(row, options);
  }

  override saving(row: Persona): Persona {
    // A copy, so the number on the page stays as it was typed; an empty one is saved as null.
    const saved = { ...row, telefono: normalizePhoneNumber(row.telefono) || null };
    this.atributos.dropEmpty(saved);
    return saved;
  }

  goToDirecciones(): void {
    void this.navigate(['/mi-perfil/mis-direcciones'], { queryParams: { idPersona: this.row.idreg } });
  }
}
