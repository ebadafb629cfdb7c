/*
 * Lets a user state what is asked of a vehicle, and optionally add remarks, in a popover. Once the
 * view is ready, prepare reads the fleet's field definitions, and only then do the fields appear
 * in the editor. Editor and text area write straight into prestacion, which is the state they
 * share. Accepting closes with the values picked from it, cancelling closes with no values.
 */
import { Component, inject, Input } from '@angular/core';
import type { FlotaAtributo } from '@app/atributos/atributo.model';
import { AtributosService } from '@app/atributos/atributos.service';
import { failureText } from '@core/api/api-error';
import { AbstractComponent } from '@core/base/abstract-component';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { JsonFieldsEditorComponent } from '@core/controls/json-fields/json-fields-editor.component';
import { IonButton, IonTextarea } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Prestacion } from '../../servicio.model';
import { PopoverCard } from './popover-card.component';

type Supplemented = Prestacion & { recogidaObservaciones?: string | null };

/** What else is asked of a vehicle, from what its fleet offers. */
@Component({
  selector: 'app-suplementos',
  imports: [IonButton, IonTextarea, JsonFieldsEditorComponent, PopoverCard, TranslatePipe],
  template: `
    <popover-card #card title="servicios.suplementos">
      <app-json-fields-editor
        title="atributos.requisitosVehiculo"
        [definitions]="requisitosVehiculoDefinitions"
        [jsonValue]="prestacion.requisitosVehiculo"
        [stringifyValue]="false"
        (jsonValueChange)="prestacion.requisitosVehiculo = $event.values; card.isTouched = true"
      />
      @if (failure) {
        <p role="alert">{{ 'atributos.requisitosVehiculo' | translate }}: {{ failure | translate }}</p>
        <ion-button id="retrySuplementosButton" fill="outline" (click)="prepare()">
          {{ 'buttons.reintentar' | translate }}
        </ion-button>
      }
      @if (enableObservaciones) {
        <ion-textarea
          autoGrow
          [attr.aria-label]="'common.aqui_sus_observaciones' | translate"
          [placeholder]="'common.aqui_sus_observaciones' | translate"
          [value]="prestacion.recogidaObservaciones"
          (ionInput)="prestacion.recogidaObservaciones = $event.detail.value"
        />
      }
      <ion-button answer id="submitSuplementosButton" (click)="closePopover()">
        {{ 'buttons.accept' | translate }}
      </ion-button>
      <ion-button answer id="cancelSuplementosButton" fill="clear" (click)="close()">
        {{ 'buttons.cancel' | translate }}
      </ion-button>
    </popover-card>
  `,
})
export class SuplementosComponent extends AbstractComponent {
  @Input({ required: true }) prestacion!: Supplemented;
  /**
   * Its idreg goes before idFlota, and its flotasAtributos are handed along with the request for
   * the definitions.
   */
  @Input() flota?: { idreg: number | string; flotasAtributos?: FlotaAtributo[] };
  @Input() idFlota?: number | null;
  @Input() entidad: ATTR_ENTIDAD = ATTR_ENTIDAD.Vehiculo;
  /**
   * Decides two things together: whether the text area is shown and whether the remarks are part
   * of the answer.
   */
  @Input() enableObservaciones = false;
  idFlotaAtributos?: number;
  /** Why there are no fields, as a text or its key. */
  failure?: string;
  requisitosVehiculoDefinitions: readonly JsonFieldDefinition[] = [];
  private readonly atributos = inject(AtributosService);

  override ngAfterViewInit(): void {
    super.ngAfterViewInit();
    // Not awaited, as the hook returns nothing. A failed read is caught inside prepare, so no
    // rejection is left unhandled.
    void this.prepare();
  }

  /** Without its fields the vehicle keeps what is asked of it, and nobody can ask for more: that is said. */
  async prepare(): Promise<void> {
    // Takes the message and the retry button away while another attempt runs.
    this.failure = undefined;
    await this.readDefinitions().catch((error: unknown) => (this.failure = failureText(error)));
  }

  private async readDefinitions(): Promise<void> {
    const { flota } = this;
    // An idreg of '12' becomes 12. Zero, null, a missing id or text that is no number all end as
    // undefined.
    this.idFlotaAtributos = Number(flota?.idreg ?? this.idFlota) || undefined;
    // With no fleet there is nothing to read: the editor stays without definitions and no failure
    // is told.
    if (!this.idFlotaAtributos) return;
    const { Vehiculo } = ATTR_ENTIDAD;
    await this.atributos.requestAtributosJsonFields(
      Vehiculo,
      this.idFlotaAtributos,
      undefined,
      flota?.flotasAtributos,
    );
    // The request is awaited for its effect on the cache, so this read must come after it and use
    // the same entity and fleet id.
    const definitions = this.atributos.getCachedAtributosJsonFields(Vehiculo, this.idFlotaAtributos) ?? [];
    // Comes before the definitions are shown, so that a failure here leaves the editor as it was
    // and ends up in failure.
    AtributosService.hydrateAtributosEntidad(this.prestacion, 'requisitos', Vehiculo, definitions);
    this.requisitosVehiculoDefinitions = definitions;
  }

  closePopover(): Promise<void> {
    const { requisitosVehiculo, recogidaObservaciones } = this.prestacion;
    // Spreading false adds nothing: without enableObservaciones the answer has no
    // recogidaObservaciones key at all, instead of one that is undefined.
    return this.close({ requisitosVehiculo, ...(this.enableObservaciones && { recogidaObservaciones }) });
  }
}
