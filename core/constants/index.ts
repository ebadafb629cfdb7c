/** The codes of the domain, as the back-end stores and sends them. Inside `core`, import the single files. */
export * from './attributes';
export * from './commissions';
export * from './companies';
export * from './coupons';
export * from './dispatch-audit';
export * from './drivers';
export * from './fleets';
export * from './invoices';
export * from './notifications';
export * from './option';
export * from './payments';
export * from './places';
export * from './quotes';
export * from './roles';
export * from './trips';
export * from './vehicles';
