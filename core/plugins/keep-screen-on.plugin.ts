import { Injectable } from '@angular/core';
import { wrapperOf } from './platform-wrapper';

/** Keeps a phone's screen awake. */
@Injectable({ providedIn: 'root' })
export class KeepScreenOnPlugin extends wrapperOf('KeepScreenOnPlugin') {}
