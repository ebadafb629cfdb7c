/*
 * Edits the tracking settings with sliders whose limits come from the server. The sections are
 * plain data that one template draws: groupOf() finds the form group with a slider's value, and
 * range() follows the same path through the settings held by the service to find its limits. A
 * slider without limits is left out unless it is marked always. Loading and saving stay with the
 * base class.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, inject } from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { TranslatePipe } from '@ngx-translate/core';
import { settingsSchema } from './settings-schema';
import type { SettingsRange, TrackingSettings } from './settings.model';
import { TrackingSettingsService } from './settings.service';

/** A slider: where its value stands, what it is called and what it means. */
interface Slider {
  /**
   * Dotted path that holds in the form and in the settings alike, such as 'preTracking.llegando';
   * empty for the top level.
   */
  group: string;
  /**
   * The control's name within its group. With "Range" added it is the key of the limits.
   */
  name: string;
  /**
   * Translation key. The template also tracks sliders by it, so it has to be unique within a
   * section.
   */
  label: string;
  text: string;
  /** Shown also while the server hasn't said what it allows. */
  always?: true;
}

/**
 * One control for each name, with no starting value and no validator, to be spread into a group or
 * to make up a whole one.
 */
const empty = (...names: string[]) => Object.fromEntries(names.map((name) => [name, new FormControl()]));

/**
 * Used for the controls and for the sliders of preTracking, so a name added here gets both.
 */
const PRE_TRACKING = [
  'umbralAvisoReserva',
  'umbralReasignacion',
  'intervalRecalcularRecorrido',
  'margenRecogidaEstimada',
  'demoraDePagoEntreServicios',
];

/**
 * In the template, limits is a range, true or undefined. Undefined hides the slider, while true
 * shows it and passes no options to app-range. The select for op is drawn in the section whose
 * title is 'tracking.preTracking_llegando', so changing that title in the data alone would drop
 * the select.
 */
@Component({
  selector: 'app-tracking-settings',
  imports: [...RecordParts, NgTemplateOutlet, TranslatePipe],
  template: `
    <record-frame [record]="this" [showDelete]="false">
      @for (section of sections; track section.title) {
        <record-section [title]="section.title"
          ><ng-container [ngTemplateOutlet]="fields" [ngTemplateOutletContext]="{ $implicit: section }"
        /></record-section>
      }
      @for (section of beforeTrips; track section.title) {
        <record-section does [title]="section.title"
          ><ng-container [ngTemplateOutlet]="fields" [ngTemplateOutletContext]="{ $implicit: section }"
        /></record-section>
      }
    </record-frame>

    <ng-template #fields let-section>
      @if (section.text) {
        <p class="hint">{{ section.text | translate }}</p>
      }
      @for (slider of section.sliders; track slider.label) {
        @if (range(slider) ?? slider.always; as limits) {
          <ng-container [formGroup]="groupOf(slider)">
            <app-range
              [formControlName]="slider.name"
              [info]="slider.text"
              [label]="(slider.label | translate) + ' : ' + (groupOf(slider).value[slider.name] ?? '')"
              [options]="limits === true ? undefined : limits"
              [pin]="false"
              [snaps]="false"
            />
          </ng-container>
        }
      }
      @if (section.title === 'tracking.preTracking_llegando') {
        <ng-container [formGroup]="llegando">
          <app-select formControlName="op" label="tracking.preTracking_op" required [options]="operators" />
        </ng-container>
        <p class="hint">{{ 'tracking.preTracking_op_text' | translate }}</p>
      }
    </ng-template>
  `,
})
export class TrackingSettingsPage extends AbstractDetailComponent {
  override readonly service = inject(TrackingSettingsService);
  /**
   * The nesting has to match TrackingSettings, because a slider's path is used on both. The ranges
   * have no control, so they aren't part of the form's value. Unlike the sliders, op starts with a
   * value and is required.
   */
  override readonly schema = settingsSchema(
    'trackingSettings',
    new FormGroup({
      intervalo: new FormGroup(empty('minimo', 'normal', 'servicioEnCurso')),
      ...empty('metrosDistanciaMinima'),
      situacionFlota: new FormGroup(empty('interval')),
      preTracking: new FormGroup({
        ...empty(...PRE_TRACKING),
        llegando: new FormGroup({
          ...empty('minutos', 'km'),
          op: new FormControl('AND', Validators.required),
        }),
      }),
    }),
  );

  readonly operators = [
    { value: 'AND', display: 'tracking.preTracking_op_AND' },
    { value: 'OR', display: 'tracking.preTracking_op_OR' },
  ];
  /**
   * The three intervals are marked always, so they show before any limits are known.
   * metrosDistanciaMinima appears beside them but belongs to the top level of the record, hence
   * its empty group.
   */
  readonly sections: { title: string; text?: string; sliders: Slider[] }[] = [
    {
      title: 'tracking.intervalo',
      text: 'tracking.intervalo_text',
      sliders: [
        ...['minimo', 'normal', 'servicioEnCurso'].map((name) => ({
          group: 'intervalo',
          name,
          always: true as const,
          label: `tracking.intervalo_${name}`,
          text: `tracking.intervalo_${name}_text`,
        })),
        {
          group: '',
          name: 'metrosDistanciaMinima',
          label: 'generic.metrosDistanciaMinima',
          text: 'tracking.intervalo_metrosDistanciaMinima_text',
        },
      ],
    },
    {
      title: 'generic.situacionFlota',
      sliders: [
        {
          group: 'situacionFlota',
          name: 'interval',
          label: 'tracking.situacionFlota_interval',
          text: 'tracking.situacionFlota_interval_text',
        },
      ],
    },
  ];
  /**
   * Kept apart from sections because the template draws these after them, in record-sections that
   * carry the does attribute.
   */
  readonly beforeTrips: typeof this.sections = [
    {
      title: 'tracking.preTracking',
      text: 'tracking.preTracking_text',
      sliders: PRE_TRACKING.map((name) => preTracking('preTracking', name)),
    },
    {
      title: 'tracking.preTracking_llegando',
      text: 'tracking.preTracking_llegando_text',
      sliders: ['minutos', 'km'].map((name) => preTracking('preTracking.llegando', name)),
    },
  ];

  /**
   * Undefined until the service has received the settings, which range() allows for.
   */
  get trackingSettings(): TrackingSettings | undefined {
    return this.service.trackingSettings;
  }
  /**
   * For the select of op, which is no slider and so can't go through groupOf().
   */
  get llegando(): FormGroup {
    return this.frm.get('preTracking.llegando') as FormGroup;
  }

  /**
   * An empty group stands for the form itself; frm.get('') would find no control.
   */
  groupOf({ group }: Slider): FormGroup {
    return (group ? this.frm.get(group) : this.frm) as FormGroup;
  }

  /**
   * Undefined while the settings haven't arrived, and also when a step of the path or the range
   * itself is missing.
   */
  range({ group, name }: Slider): SettingsRange | undefined {
    // Splitting an empty group gives one empty string, which the filter drops, so the walk stays
    // at the top level. For 'preTracking.llegando' and 'km' it goes through preTracking to
    // llegando, where kmRange is read.
    const settings = group
      .split('.')
      .filter(Boolean)
      .reduce<Record<string, unknown> | undefined>(
        (tree, step) => tree?.[step] as Record<string, unknown> | undefined,
        this.trackingSettings,
      );
    return settings?.[`${name}Range`] as SettingsRange | undefined;
  }
}

/**
 * Being a const below the class, it can be used in beforeTrips only because that field is filled
 * when a page is created, after the whole module has run.
 */
const preTracking = (group: string, name: string): Slider => ({
  group,
  name,
  label: `tracking.preTracking_${name}`,
  text: `tracking.preTracking_${name}_text`,
});
