type Switch = boolean | 0 | 1;

/** A sound to choose from. */
export interface AudioOption {
  /** A file of the audio folder. */
  value: string;
  /** Key of its name. */
  display: string;
}

/** The telephone's ring tones. */
export interface CallsSettings {
  audios?: AudioOption[];
}

/** One row of settings: the user's, which holds on all devices, or that of one device. */
export interface DeviceSettings {
  idreg: number | 'new';
  idUser?: number;
  /** Empty in the row that holds on all devices. */
  idDevice?: number | null;
}

export interface DeviceCallsSettings extends DeviceSettings {
  activateCalls: Switch;
  recibirLlamadasTronkales: Switch;
  activateTone: Switch;
  /** 0 to 100. */
  volume?: number | null;
  tono?: string;
}

export interface DeviceWalkieSettings extends DeviceSettings {
  activateFlota: Switch;
  activateSuper: Switch;
}

/** A stored change of settings. */
export interface DeviceSettingsChange<Row extends DeviceSettings = DeviceSettings> {
  /** Empty when it holds on all devices. */
  idDevice: number | null | undefined;
  previous: Row;
  current: Row;
}
