import type { CodeOption } from './option';

/** In-car device of a vehicle: the AUTOCAB roof light, or any other. */
export const CAB_DEVICE_AUTOCAB = 1;
export const CAB_DEVICE_FAKE = 2;

export const cabDeviceModel: CodeOption[] = [
  { value: CAB_DEVICE_AUTOCAB, display: 'vehiculoDispositivo.autocab' },
  { value: CAB_DEVICE_FAKE, display: 'vehiculoDispositivo.otro' },
];

/** The translation key of a device model. */
export function cabDeviceModelLabel(model: number): string {
  const option = cabDeviceModel.find(({ value }) => value === model);
  if (!option) throw new Error(`Dispositivo '${model}' no implementado.`);
  return option.display;
}
