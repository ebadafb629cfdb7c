/** What decides which fields of a fleet show and can be written. */
export interface FlotaSituation {
  isNew: boolean;
  isSuper: boolean;
  isAdmin: boolean;
  /** The fleet of one self-employed driver, who has no company. */
  singular: boolean;
  hasEmpresa: boolean;
  /** The stored fleet has its owner already, who stays. */
  hadEmpresa: boolean;
}

export interface FlotaView {
  /** Its own people read the name, the platform's write it. */
  heading: boolean;
  nombre: boolean;
  empresa: boolean;
  editEmpresa: boolean;
  singular: boolean;
}

export const flotaView = (of: FlotaSituation): FlotaView => ({
  heading: of.isAdmin,
  nombre: of.isSuper,
  empresa: !of.singular,
  editEmpresa: of.isSuper && (of.isNew || !of.hadEmpresa),
  singular: !of.hasEmpresa && (of.isNew || (of.isSuper && of.singular)),
});
