export type Brightness = 'light' | 'dark';

/** The reader's choice for the interface; `system` follows the device. */
export type Appearance = 'system' | Brightness;
