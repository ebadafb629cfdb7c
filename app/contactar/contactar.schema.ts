/*
 * Defines the contact message and the form that collects it, in which every field is required and
 * telephone and email must also have a valid format.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntityRow, EntitySchema } from '@core/entity/entity-schema';
import { patterns } from '@core/util/patterns';

export interface ContactMessage extends EntityRow {
  nombre: string;
  apellidos: string;
  telefono: string;
  email: string;
  mensaje: string;
}

/**
 * The route has no `:id`, so the schema itself fixes the id as `new`.
 */
export const contactarSchema: EntitySchema<ContactMessage> = {
  name: { singular: 'contactar', plural: 'contactar' },
  detail: {
    id: 'new',
    headerTitle: 'common.contactar',
    confirmDelete: false,
    frm: new FormGroup({
      nombre: new FormControl('', Validators.required),
      apellidos: new FormControl('', Validators.required),
      telefono: new FormControl('', [Validators.required, Validators.pattern(patterns.phoneNumber)]),
      email: new FormControl('', [Validators.required, Validators.email]),
      mensaje: new FormControl('', Validators.required),
    }),
  },
};
