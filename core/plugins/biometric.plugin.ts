import { Injectable } from '@angular/core';
import { wrapperOf } from './platform-wrapper';

/** Credentials behind the phone's fingerprint or face check. */
@Injectable({ providedIn: 'root' })
export class BiometricPlugin extends wrapperOf('BiometricPlugin') {}
