import type { FieldRule } from '@core/pages/detail/field-rules';

/** A fleet, and who looks at it. */
export interface FlotaSituation {
  isNew: boolean;
  isSuper: boolean;
  /** The fleet of one self-employed driver, who has no company. */
  singular: boolean;
  hasEmpresa: boolean;
  /** The stored fleet has its owner already, who stays. */
  hadEmpresa: boolean;
}

export const FLOTA = {
  nombre: { shown: (of) => of.isSuper, required: true },
  idEmpresa: { shown: (of) => !of.singular, fixed: (of) => !of.isSuper || (!of.isNew && of.hadEmpresa) },
  singular: {
    shown: (of) => !of.hasEmpresa && (of.isNew || (of.isSuper && of.singular)),
    fixed: (of) => !of.isNew,
  },
} satisfies Record<string, FieldRule<FlotaSituation>>;
